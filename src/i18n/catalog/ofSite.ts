import * as en from './en/ofSite';
import * as es from './es/ofSite';

/** The pages for clients load only these texts. The app loads all texts, from `ofApp.ts`. */
export const catalogs = { en, es };

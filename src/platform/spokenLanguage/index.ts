import type { SetSpokenLanguage } from './types';

/** Those of phones find out by themselves. */
export const setSpokenLanguage: SetSpokenLanguage = () => {};

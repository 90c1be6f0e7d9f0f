import type { SetSpokenLanguage } from './types';

/** On phones, screen readers detect the language themselves. */
export const setSpokenLanguage: SetSpokenLanguage = () => {};

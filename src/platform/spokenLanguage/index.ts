import type { SetSpokenLanguage } from './types';

/** On phones, screen readers choose the language themselves. */
export const setSpokenLanguage: SetSpokenLanguage = () => {};

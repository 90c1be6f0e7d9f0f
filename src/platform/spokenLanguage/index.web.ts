import type { SetSpokenLanguage } from './types';

export const setSpokenLanguage: SetSpokenLanguage = (language) => {
  document.documentElement.lang = language;
};

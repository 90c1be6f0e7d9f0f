/** Tells screen readers in which language the app's texts are. */
export type SetSpokenLanguage = (language: string) => void;

/** The languages of the app, of clients' pages and of notices. Contracts have their own list, in `contracts/terms.ts`. */
export const SUPPORTED_LANGUAGES = ['en', 'es'] as const;
export type Language = (typeof SUPPORTED_LANGUAGES)[number];

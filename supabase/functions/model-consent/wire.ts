// What the app and this function say to each other. The app imports these types too, so the file imports nothing.

/**
 * "reading": photos, PDFs, lists and mails. "matching": possible duplicates in an import. "help": questions about the
 * app.
 */
export type ModelUse = 'reading' | 'matching' | 'help';

export interface ModelConsent {
  /** Whose model it is, in the words that the member sees. */
  company: string;
  agreed: boolean;
}

export interface ModelTerms {
  company: string;
  /** What the model does for this member. Nothing else is sent to it. */
  uses: ModelUse[];
  /** Null until the member has answered for this company. */
  agreed: boolean | null;
}

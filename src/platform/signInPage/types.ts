export interface PageOutcome {
  /** "success" when the page returned; anything else when the user left it. */
  type: string;
  /** With what it returned to. */
  url?: string;
}

/** Pages of others on which the user signs in, and which then lead back to a deep link of the app. */
export interface SignInPage {
  open(url: string, returnAddress: string): Promise<PageOutcome>;
  /** For the end of a sign-in, which may have needed several pages. */
  close(): void;
}

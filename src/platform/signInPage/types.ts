export interface PageOutcome {
  /** "success" when the page returned; anything else when the user left it. */
  type: string;
  /** With what it returned to. */
  url?: string;
}

/** Pages of others on which the user signs in, and which then lead back to a deep link of the app. */
export interface SignInPage {
  open(url: string, returnAddress: string): Promise<PageOutcome>;
  /**
   * Call it in the tap when `open` comes only after a longer wait: browsers open no window by then. Then call
   * `close` also when `open` is never reached.
   */
  prepare(): void;
  /** For the end of a sign-in, which may have needed several pages. */
  close(): void;
}

export interface PageOutcome {
  /** "success" when the page returned; anything else when the user left it. */
  type: string;
  /** The address to which the page returned. */
  url?: string;
}

/** Opens another site's page, such as a sign-in, which then leads back to the app. */
export interface ExternalPage {
  open(url: string, returnAddress: string): Promise<PageOutcome>;
  /**
   * Call this at the tap if `open` follows only after a wait: browsers open windows only right after a tap. Then also
   * call `close`, even if `open` is never called.
   */
  prepare(): void;
  /** Call at the end of a sign-in, which may need several pages. */
  close(): void;
}

/** The browser's page, for the parts of the web site that clients open. */
export interface SitePage {
  /** Null on a phone, where the app is all there is. */
  address(): URL | null;
  setTitle(title: string): void;
  /** In this tab, which no pop-up blocker stops. The page stays if the address is that of a download. */
  goTo(url: string): void;
  /** Shows another path and query for the same page, such as one without a key that has served. */
  rename(address: string): void;
  /** The same as a step that the browser's Back undoes. */
  stepTo(address: string): void;
  /** The browser's Back or Forward has undone or repeated such a step. Answers how to stop listening. */
  onStep(listener: () => void): () => void;
  /** Keeps a text for this tab, also while it shows pages of others. Null removes it. */
  keep(key: string, text: string | null): void;
  kept(key: string): string | null;
  /** Opens the browser's own way to print the page or save it as a PDF. */
  print(): void;
  /** The page scrolls within the window, and paper would show only the part in view. */
  printWhole(): void;
  /**
   * The browser's Back can show the page as it was left, without loading it, and so can a tab that was left open for
   * days. Answers how to stop listening.
   */
  onReturn(listener: () => void): () => void;
}

/** The browser's page, for our web site. */
export interface SitePage {
  /** Null on phones. */
  address(): URL | null;
  setTitle(title: string): void;
  /** Opens the address in this tab, which no pop-up blocker stops. For a download, the page stays. */
  goTo(url: string): void;
  /** Changes the path and query that the browser shows for this page, for example to remove a key that was used. */
  rename(address: string): void;
  /** Like `rename`, but as a new step that the browser's Back undoes. */
  stepTo(address: string): void;
  /** Calls the listener when Back or Forward has undone or repeated such a step. */
  onStep(listener: () => void): () => void;
  /** Stores a text for this tab, also while it shows other sites. Null removes it. */
  keep(key: string, text: string | null): void;
  kept(key: string): string | null;
  /** Opens the browser's print dialog. */
  print(): void;
  /** Lets the whole page be printed. It scrolls within the window, so paper would show only the visible part. */
  printWhole(): void;
  /**
   * Calls the listener when the page is shown again without being loaded: after the browser's Back, or in a tab that
   * was left open.
   */
  onReturn(listener: () => void): () => void;
}

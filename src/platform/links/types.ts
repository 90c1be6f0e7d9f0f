/** Web addresses and those of other apps, such as `tel:` and `mailto:`. */
export interface Links {
  canOpen(url: string): Promise<boolean>;
  /**
   * Throws if `url` isn't opened. A browser opens a page only within a few seconds of a tap, and doesn't tell whether
   * it opened another app.
   */
  open(url: string): Promise<void>;
  /** The app's page in the phone's settings, with its permissions. A browser has none, and only counts the calls. */
  openSettings(): Promise<void>;
}

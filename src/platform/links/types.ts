/** Web addresses and those of other apps, such as `tel:` and `mailto:`. */
export interface Links {
  canOpen(url: string): Promise<boolean>;
  /**
   * Throws if `url` isn't opened. A browser shows the page in the app's place if the tap was too long ago, and doesn't
   * tell whether it opened another app.
   */
  open(url: string): Promise<void>;
  /** The app's page in the phone's settings, with its permissions. A browser has none, and only counts the calls. */
  openSettings(): Promise<void>;
}

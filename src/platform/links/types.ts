/** Web addresses and those of other apps, such as `tel:` and `mailto:`. */
export interface Links {
  canOpen(url: string): Promise<boolean>;
  open(url: string): Promise<void>;
  /** The app's page in the phone's settings, with its permissions. No page of a browser leads there. */
  openSettings(): Promise<void>;
}

/** Web addresses and those of other apps, such as `tel:` and `mailto:`. */
export interface Links {
  canOpen(url: string): Promise<boolean>;
  open(url: string): Promise<void>;
}

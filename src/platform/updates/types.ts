/** The code that runs now. */
export interface InstalledCode {
  /** Of the update that brought it; "embedded" when it came with the app itself. */
  updateId: string;
  /** "none" when the app takes no updates. */
  channel: string;
  runtimeVersion: string;
}

export interface Updates {
  installed: InstalledCode;
  /** Starts the app's code anew, the newest that was downloaded. */
  reload(): Promise<void>;
}

export interface OpenScreen {
  key: string;
  name: string;
  params?: object;
}

export interface Screens {
  /** The open screens, the visible one last. Empty until the first is mounted. */
  open(): OpenScreen[];
  close(count: number): void;
  /**
   * Opens these screens again, with their old keys. By the keys, `backButton` recognises the screens, and remembers
   * which screens the browser's Forward opens next.
   */
  reopen(closed: OpenScreen[]): void;
  /** What the browser shows as the address of a screen. */
  pathOf(name: string): string;
  onChange(listener: () => void): () => void;
}

/** Makes the system's Back close the top modal, or else the top screen. Returns a function that ends this. */
export type BackButton = (screens: Screens) => () => void;

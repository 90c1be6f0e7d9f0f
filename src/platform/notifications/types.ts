export interface LocalNotice {
  /** It takes the place of a shown notice with the same id. */
  id: string;
  channelId: string;
  title: string;
  body: string;
  /** Comes back with a tap on it. */
  data: Record<string, unknown>;
}

/** Notices that the phone shows by itself, without a backend. */
export interface LocalNotifications {
  /** Asks the user nothing. */
  readPermission: () => Promise<{ granted: boolean }>;
  /** Android's kind of notice: silent, and not on the lock screen. One that exists stays as its user set it. */
  ensureQuietChannel: (id: string, name: string) => Promise<void>;
  /** Android's kind of notice that pops up, sounds and vibrates. Made, or renamed. */
  setLoudChannel: (id: string, name: string) => Promise<void>;
  /** Android's ordinary kind of notice. Made, or renamed. A private one stays off the lock screen. */
  setChannel: (id: string, name: string, options: { isPrivate: boolean }) => Promise<void>;
  post: (notice: LocalNotice) => Promise<void>;
  /** Shows it at that time, also if the app isn't running. It takes the place of a planned one with the same id. */
  plan: (notice: LocalNotice, atMs: number) => Promise<void>;
  /** Those that are still to be shown. */
  plannedIds: () => Promise<string[]>;
  cancelPlanned: (id: string) => Promise<void>;
  dismiss: (id: string) => Promise<void>;
  shownIds: () => Promise<string[]>;
  /** Without this, a notice that comes while the app is in front is lost. Quiet ones only join the list. */
  showWhileInFront: (isQuiet: (id: string) => boolean) => void;
}

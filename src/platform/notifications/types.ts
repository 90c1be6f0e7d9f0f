export interface LocalNotice {
  /** A new notice replaces the shown one with the same id. */
  id: string;
  channelId: string;
  title: string;
  body: string;
  /** Returned with a tap on the notice. */
  data: Record<string, unknown>;
}

/** Notices that the phone shows by itself, without a backend. */
export interface LocalNotifications {
  /** Asks the user nothing. */
  readPermission: () => Promise<{ granted: boolean }>;
  /**
   * Creates an Android channel for silent notices, not shown on the lock screen. An existing channel stays as the user
   * set it.
   */
  ensureQuietChannel: (id: string, name: string) => Promise<void>;
  /** Creates or renames an Android channel for notices that pop up, sound and vibrate. */
  setLoudChannel: (id: string, name: string) => Promise<void>;
  /** Creates or renames an ordinary Android channel. The notices of a private one don't show on the lock screen. */
  setChannel: (id: string, name: string, options: { isPrivate: boolean }) => Promise<void>;
  post: (notice: LocalNotice) => Promise<void>;
  /** Shows the notice at that time, even if the app isn't running. Replaces a planned one with the same id. */
  plan: (notice: LocalNotice, atMs: number) => Promise<void>;
  plannedIds: () => Promise<string[]>;
  cancelPlanned: (id: string) => Promise<void>;
  dismiss: (id: string) => Promise<void>;
  shownIds: () => Promise<string[]>;
  /** Shows notices that come while the app is in front. Quiet ones get no banner or sound. */
  showWhileInFront: (isQuiet: (id: string) => boolean) => void;
}

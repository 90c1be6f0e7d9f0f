/** The code that runs now. What the phone doesn't know is null. */
interface InstalledCode {
  /** The code that came with the build has an id too. */
  updateId: string | null;
  createdAt: Date | null;
  /** Where the build looks for updates of its code. */
  channel: string | null;
  /** Updates reach only builds with the same version. */
  runtimeVersion: string | null;
  /** The code came with the build. */
  isEmbedded: boolean;
  /** The phone fell back to this code, as it couldn't read newer code. */
  isEmergency: boolean;
  emergencyReason: string | null;
}

/** Replaces the app's code over the air. What was downloaded runs from the next start. */
export interface UpdateService {
  /** Throws without a network. */
  check: () => Promise<{ isAvailable: boolean; updateId?: string; reason?: string }>;
  download: () => Promise<{ isNew: boolean; updateId?: string }>;
}

export interface WaitingUpdate {
  /**
   * The id of new code that was downloaded, but not started yet. Null for none, and for a rollback to the build's own
   * code.
   */
  updateId: string | null;
  isRestarting: boolean;
}

export interface Updates {
  installed: InstalledCode;
  /** Null where the code never changes by itself, as in browsers and in builds without an address for updates. */
  service: UpdateService | null;
  useWaitingUpdate: () => WaitingUpdate;
  /** Restarts the app with the newest code that was downloaded. */
  reload: () => Promise<void>;
}

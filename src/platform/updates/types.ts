/** The code that runs now. Null stands for what the phone doesn't tell. */
interface InstalledCode {
  /** Also the code that came with the app itself has one. */
  updateId: string | null;
  createdAt: Date | null;
  /** Where the build looks for updates of its code. */
  channel: string | null;
  /** Updates reach only builds with the same one. */
  runtimeVersion: string | null;
  /** It came with the app itself. */
  isEmbedded: boolean;
  /** Newer code didn't start, so the phone fell back to this. */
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
  /** Of new code that was downloaded and has yet to be started. Null for none, and for a step back to the app's own. */
  updateId: string | null;
  /** The app is about to start anew. */
  isRestarting: boolean;
}

export interface Updates {
  installed: InstalledCode;
  /** Null where the code never changes by itself: in browsers, and in builds without an address for updates. */
  service: UpdateService | null;
  /** For components: follows the service. */
  useWaitingUpdate: () => WaitingUpdate;
  /** Starts the app's code anew, the newest that was downloaded. */
  reload: () => Promise<void>;
}

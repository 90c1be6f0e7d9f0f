export interface Fence {
  id: string;
  latitude: number;
  longitude: number;
  /** In metres. */
  radius: number;
}

export interface Crossing {
  type: 'enter' | 'exit';
  fence: Fence;
  /** The iPhone noticed the crossing some time ago, but reports it only now that somebody has opened the app. */
  isLate?: boolean;
}

/**
 * Circles on the map that the phone watches by itself, for a task of the app such as the job timer. A crossing
 * starts the app in the background if it isn't running.
 */
export interface Fences {
  /** How many fences the system watches for the app, for all tasks together. */
  limit: number;
  /** How long the system lets the app run for a crossing, from when its listener is called. */
  awakeMs: number;
  /** Call this while the app's code loads, or the crossing that started the app is lost. */
  onCrossing: (task: string, listener: (crossing: Crossing) => Promise<void>) => void;
  /**
   * An Android phone drops all fences when its location is switched off. The listener then gets the task's fences, to
   * set them again once location is on.
   */
  onDropped: (task: string, listener: (fences: readonly Fence[]) => Promise<void>) => void;
  /**
   * Replaces the task's fences. Each new fence is soon reported once: as an entry if the phone is inside, else as an
   * exit. That may happen again after a restart of the phone or the app.
   */
  watch: (task: string, fences: readonly Fence[]) => Promise<void>;
  /** Succeeds also when none are watched. */
  stop: (task: string) => Promise<void>;
  /** Empty after the system has dropped the fences. */
  watched: (task: string) => Promise<Fence[]>;
}

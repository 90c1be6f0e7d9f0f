import type { Fix } from '../backgroundLocation/types';

export interface UpdateSettings {
  accuracy: 'high' | 'low';
  /** The time between two fixes. An iPhone takes no notice of it and tells each move. */
  everyMs: number;
  /** In the background, the fixes of this time come together. */
  gatherMs?: number;
  /** On an iPhone: the fixes follow a car, and the status bar says so. */
  isDriving?: boolean;
  /**
   * Stays on an Android phone while the updates run, which keeps the app's background updates coming. Such updates
   * can be started only while the app is in front.
   */
  notice?: { title: string; body: string };
}

/** The phone tells a task of the app where it is, again and again, also while the app is in the background. */
export interface LocationUpdates {
  /**
   * Call it while the app's code loads: later is too late for the fixes that have started the app. A phone may also
   * wake the task without a fix.
   */
  onFixes: (task: string, listener: (fixes: Fix[]) => Promise<void>) => void;
  /** Replaces the task's running updates. Throws if the phone refuses. */
  start: (task: string, settings: UpdateSettings) => Promise<void>;
  /** Succeeds also when none are running. */
  stop: (task: string) => Promise<void>;
  /** Null if none are. */
  running: (task: string) => Promise<{ hasNotice: boolean } | null>;
}

import type { Fix } from '../backgroundLocation/types';

export interface UpdateSettings {
  accuracy: 'high' | 'low';
  /** The time between two fixes. An iPhone ignores it. */
  everyMs: number;
  /** In the background, fixes are collected for this long, and delivered together. */
  gatherMs?: number;
  /** On an iPhone: the phone is in a car, and the status bar shows that the app follows it. */
  isDriving?: boolean;
  /**
   * A notification that an Android phone shows while the updates run, so that they continue in the background. They can
   * then only be started while the app is in front.
   */
  notice?: { title: string; body: string };
}

/** Reports the phone's position to a task of the app again and again, also in the background. */
export interface LocationUpdates {
  /** Call this while the app's code loads, or the fixes that started the app are lost. */
  onFixes: (task: string, listener: (fixes: Fix[]) => Promise<void>) => void;
  /** Replaces the task's running updates. Throws if the phone refuses. */
  start: (task: string, settings: UpdateSettings) => Promise<void>;
  /** Succeeds also when none are running. */
  stop: (task: string) => Promise<void>;
  /** Null if none are running. */
  running: (task: string) => Promise<{ hasNotice: boolean } | null>;
}

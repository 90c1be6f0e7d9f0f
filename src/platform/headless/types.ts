export interface Headless {
  /**
   * Runs the task each time that the system starts the app's code in the background. Timers go on meanwhile,
   * at most until the task has ended. Call it while the app's code loads.
   */
  onBackgroundStart: (task: () => Promise<void>) => void;
}

export interface Headless {
  /**
   * Runs the task whenever the system starts the app's code in the background. Timers stop when the task ends. Call
   * this while the app's code loads.
   */
  onBackgroundStart: (task: () => Promise<void>) => void;
}

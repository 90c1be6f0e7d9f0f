export interface Headless {
  /**
   * Runs the task when the phone reports an event, such as the crossing of a fence. In the background, timers stop as
   * soon as the event is handled or the task ends. Call this while the app's code loads.
   */
  onBackgroundStart: (task: () => Promise<void>) => void;
}

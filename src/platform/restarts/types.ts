export interface Restarts {
  /**
   * For how many milliseconds the phone has been on, not counting its sleep. A lower number than before means that it
   * was off, and noticed nothing meanwhile.
   */
  onFor: () => Promise<number>;
}

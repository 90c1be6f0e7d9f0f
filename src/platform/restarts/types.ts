export interface Restarts {
  /**
   * For how many milliseconds the phone has been on, not counting its sleep. A lower number than before means that the
   * phone was off, and noticed nothing meanwhile.
   */
  uptimeMs: () => Promise<number>;
}

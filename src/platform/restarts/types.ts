export interface Restarts {
  /**
   * For how many milliseconds the phone has been on. They stand still while it sleeps, and only fall when it was off, during
   * which it notices nothing.
   */
  onFor: () => Promise<number>;
}

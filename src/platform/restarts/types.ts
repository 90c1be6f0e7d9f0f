/** Tells whether the phone was off, during which it notices nothing. */
export interface Restarts {
  /** To be kept for `wasOffSince`. */
  mark: () => Promise<number>;
  wasOffSince: (mark: number) => Promise<boolean>;
}

export interface CrashService {
  start(options: {
    /** The project's address at the service. */
    address: string;
    environment: string;
    /** The share of transactions to trace, from 0 to 1. */
    tracedShare: number;
    tags: Record<string, string>;
    /** Read anew for each event. The event's own tags win. */
    currentTags: () => Record<string, string>;
  }): void;
  capture(error: unknown, extra?: Record<string, unknown>): void;
}

import { logger, type StatusChange } from './logger';

const values = new Map<string, string>();

/** The present values of a few statuses of the whole app. Each `setStatus` is logged, with the value before. */
export const StatusTracker = {
  setStatus(key: string, to: string, options?: Omit<StatusChange, 'status'>): void {
    const from = values.get(key) ?? 'unknown';
    values.set(key, to);
    logger.logStatusUpdated({ ...options, status: { key, from, to } });
  },
  getStatus: (key: string) => values.get(key),
};

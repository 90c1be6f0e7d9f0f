import { messageOf } from '../net';
import { logger } from './logger';

/** Logs a failed read that the user didn't ask for, or whose screen has its own message. `source` names the read. */
export const logFailedRead = (source: string, failure: unknown): void =>
  logger.logEvent('api_fail', { source, message: messageOf(failure).slice(0, 200) });

import { DataError, isOfflineFailure } from '@/core/net';
import { isAuthError } from '@/core/session';

/** The database takes no writes, is busy, starts anew, or has ended the call for another's sake. */
const UNABLE = /^(08|25006|40|53|55P03|57|PGRST00)/;

/** Whether a failure says nothing about the change itself, which may arrive another time. */
export function canWait(failure: unknown): boolean {
  if (isOfflineFailure(failure) || isAuthError(failure)) return true;
  // The database names a code for all that it refuses. Without one, something in front of it has answered.
  if (failure instanceof DataError) return !failure.code || UNABLE.test(failure.code);
  // Only the storage's failures have one.
  const status = Number(Object(failure).statusCode);
  return [402, 429].includes(status) || status >= 500;
}

import { DataError, isOfflineFailure } from '@/core/net';
import { isAuthError } from '@/core/session';

/**
 * The database is read-only, busy, restarting or out of reach, or has cancelled the call because of a concurrent one.
 */
const TEMPORARY = /^(08|25006|40|53|55P03|57|PGRST00)/;

/** Whether the same change may succeed later, as the failure isn't about the change itself. */
export function canWait(failure: unknown): boolean {
  if (isOfflineFailure(failure) || isAuthError(failure)) return true;
  // Every refusal of the database has a code. An answer without a code comes from a proxy.
  if (failure instanceof DataError) return !failure.code || TEMPORARY.test(failure.code);
  // Only failures of the file storage have a `statusCode`.
  const status = Number(Object(failure).statusCode);
  return [402, 429].includes(status) || status >= 500;
}

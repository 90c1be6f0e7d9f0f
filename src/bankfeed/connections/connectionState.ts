/*
 * Reduces a bank connection to the one state that the user is told about; the checks run in order
 * of precedence, so a broken link hides a sync error, and an error hides an earlier sync.
 */
import type { BankConnection } from '../../../supabase/functions/_shared/bank/types';

const FIRST_HISTORY_GRACE_MINUTES = 15;
const FETCHING_CAP_MINUTES = 30;

export type BankConnectionState = 'attention' | 'error' | 'synced' | 'empty' | 'stalled' | 'fetching';

export function bankConnectionState(connection: BankConnection, now = new Date()): BankConnectionState {
  const { status, sync_error, last_synced_at, history_note, created_at } = connection;
  if (status === 'inactive') return 'attention';
  if (sync_error && sync_error !== 'incomplete') return 'error';
  if (last_synced_at) return history_note === 'empty' ? 'empty' : 'synced';

  // From here on nothing has synced, and age decides. At 20 minutes a "waiting" note gives
  // "empty", and no note gives "fetching".
  const minutes = (now.getTime() - Date.parse(created_at)) / 60_000;
  // An unreadable date gives NaN, which fails every comparison and would otherwise count as
  // "fetching" for good.
  if (Number.isNaN(minutes) || minutes >= FETCHING_CAP_MINUTES) return 'stalled';
  return history_note === 'waiting' && minutes >= FIRST_HISTORY_GRACE_MINUTES ? 'empty' : 'fetching';
}

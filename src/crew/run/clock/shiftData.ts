import { getClient } from '@/core/backend/state';
import { dataOf, isDuplicateKey } from '@/core/net';
import type { TimeEntry } from '@/core/offline/caches';
import { isMissingClockColumn, withoutClockColumns } from '@/core/offline/clockColumns';

const CLOCK_OUT_MS = 20_000;

/** A member has one shift a day, whoever began it. */
interface ShiftKey {
  user_id: string;
  business_id: string;
  scheduled_date: string;
}

export type Shift = TimeEntry & ShiftKey;

export interface NewShift extends ShiftKey {
  id: string;
  clock_in: string;
  source: 'crew';
}

export interface ShiftEnd {
  at: string;
  /** `at` is the presumed end of the work, not the time of a tap. */
  isGuess: boolean;
}

const findShift = ({ user_id, business_id, scheduled_date }: ShiftKey) =>
  getClient().from('time_entries').select('*').match({ user_id, business_id, scheduled_date }).maybeSingle();

export const fetchShift = (key: ShiftKey): Promise<Shift | null> => dataOf(findShift(key));

/** Returns the new shift, or the one that the member already had on that day. */
export async function sendClockIn(shift: NewShift): Promise<Shift> {
  const insert = (row: Omit<NewShift, 'source'>): Promise<Shift> =>
    dataOf(getClient().from('time_entries').insert(row).select().single());
  try {
    return await insert(shift).catch((failure) => {
      if (!isMissingClockColumn(failure)) throw failure;
      return insert(withoutClockColumns(shift));
    });
  } catch (failure) {
    const known = isDuplicateKey(failure) ? await fetchShift(shift).catch(() => null) : null;
    if (known) return known;
    throw failure;
  }
}

export async function sendClockOut(shift: ShiftKey, { at, isGuess }: ShiftEnd): Promise<Shift> {
  const args = { p_day: shift.scheduled_date, p_at: at, p_is_guess: isGuess };
  const call = getClient().rpc('crew_clock_out', args);
  const shifts = await dataOf(call, CLOCK_OUT_MS);
  const own = shifts.find(
    ({ user_id, business_id }) => user_id === shift.user_id && business_id === shift.business_id,
  );
  // The clock-in may not have been sent yet.
  if (!own) throw new Error('no matching server entry yet');
  return own;
}

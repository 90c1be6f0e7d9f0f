import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import type { TimeEntry } from '@/core/offline/caches';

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

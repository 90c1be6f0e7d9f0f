import type { Shift } from '@/closure/crewShiftHours';
import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { loadTeamDirectory, loadTeamPayRates, type PayRates } from '@/crew/teamDirectory';

const DIRECTORY_MS = 8000;

export const fetchShifts = (businessId: string, date: string): Promise<Shift[]> =>
  dataOf(
    getClient()
      .from('time_entries')
      .select('user_id, clock_in, clock_out')
      .eq('business_id', businessId)
      .eq('scheduled_date', date),
  );

/** Each read can fail alone, and is null then. */
export async function fetchCrewDay(businessId: string, date: string, seePay: boolean) {
  const noRates: PayRates = new Map();
  const [rates, shifts, members] = await Promise.all([
    seePay ? loadTeamPayRates(businessId, date).catch(() => null) : noRates,
    fetchShifts(businessId, date).catch(() => null),
    loadTeamDirectory(businessId, { activeOnly: true, timeoutMs: DIRECTORY_MS }).catch(() => null),
  ]);
  return { rates, shifts, members };
}

import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';

export type CrewTimes = Awaited<ReturnType<typeof loadCrewTimes>>;

/**
 * When the members worked on a day: their shifts, and their stays at jobs whose timer then began anew, for somebody else
 * or after a stop. A stay counts like a job of whoever was there.
 */
export async function loadCrewTimes(businessId: string, day: string) {
  const times = await dataOf(getClient().rpc('crew_times', { p_business_id: businessId, p_day: day }));
  return {
    shifts: times.filter(({ is_former_stay }) => !is_former_stay),
    formerStays: times
      .filter(({ is_former_stay }) => is_former_stay)
      .map(({ user_id, clock_in, clock_out }) => ({
        assigned_to: user_id,
        started_at: clock_in,
        completed_at: clock_out,
      })),
  };
}

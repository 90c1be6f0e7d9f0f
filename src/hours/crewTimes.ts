import { getClient } from '@/core/backend/state';
import type { Row } from '@/core/database';
import { dataOf } from '@/core/net';
import type { TimesheetJob } from '../../supabase/functions/_shared/hours/types';
import { fetchFormerStays } from './formerStays';

/** When the members worked on a day, apart from the times of its jobs. */
export interface CrewTimes {
  shifts: Row<'time_entries'>[];
  /**
   * Earlier stays at jobs whose timer has begun anew since, such as after a move to another day. `assigned_to` is the
   * member who was there then.
   */
  formerStays: Pick<TimesheetJob, 'assigned_to' | 'started_at' | 'completed_at'>[];
}

export async function fetchCrewTimes(businessId: string, day: string): Promise<CrewTimes> {
  const [shifts, formerStays] = await Promise.all([
    dataOf(
      getClient().from('time_entries').select('*').eq('business_id', businessId).eq('scheduled_date', day),
    ),
    fetchFormerStays(businessId, day, day),
  ]);
  return { shifts, formerStays };
}

import { getClient } from '@/core/backend/state';
import { getBusinessDateOffset, getIsoDateInTz, resolveBusinessTz } from '@/core/businessDay';
import { readAllPages } from '@/core/readAllPages';
import type { TimesheetJob } from '../../supabase/functions/_shared/hours/types';

/**
 * What was worked on jobs whose timer then began anew, for somebody else or after a stop. Each counts as a job of whoever
 * was there, on the day on which they were.
 */
export async function loadFormerStays(
  businessId: string,
  first: string,
  last: string,
): Promise<TimesheetJob[]> {
  const stays = await readAllPages(() =>
    getClient()
      .from('job_time_logs')
      .select('id, worker_id, arrived_at, departed_at, corrected_arrived_at, corrected_departed_at')
      .match({ user_id: businessId, is_former: true, ignored: false })
      .is('removed_at', null)
      // Wherever the business is
      .gte('arrived_at', getBusinessDateOffset(first, -1))
      .lt('arrived_at', getBusinessDateOffset(last, 2))
      .order('id'),
  );
  return stays.flatMap((stay): TimesheetJob[] => {
    const started_at = stay.corrected_arrived_at ?? stay.arrived_at;
    const day = getIsoDateInTz(resolveBusinessTz(), started_at);
    if (day < first || day > last) return [];
    return [
      {
        id: stay.id,
        assigned_to: stay.worker_id,
        helper_id: null,
        status: 'pending',
        scheduled_date: day,
        started_at,
        completed_at: stay.corrected_departed_at ?? stay.departed_at,
        duration_minutes: null,
      },
    ];
  });
}

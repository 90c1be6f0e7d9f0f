import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { readAllPages } from '@/core/readAllPages';
import { SKIPPED_STATUSES } from '@/core/states';

/** The jobs of a day in their stored order, without skipped and archived ones. */
export const fetchDayOrder = (businessId: string, date: string) =>
  readAllPages(() =>
    getClient()
      .from('jobs')
      .select('id, sort_order, assigned_to, helper_id')
      .eq('user_id', businessId)
      .eq('scheduled_date', date)
      .notIn('status', SKIPPED_STATUSES)
      .not('archived', 'is', true)
      // On the phone a job without `sort_order` comes first; by default the database puts it last.
      .order('sort_order', { nullsFirst: true })
      .order('created_at')
      .order('id'),
  );

/** Puts a job into the order of a day: `insertIndex` jobs come before it. */
export async function applyScheduleUpdate(
  jobId: string,
  targetDate: string,
  insertIndex: number,
): Promise<void> {
  const { error } = await getClient().rpc('reorder_jobs_for_day', {
    p_target_date: targetDate,
    p_job_id: jobId,
    p_insert_index: insertIndex,
  });
  if (!error) return;
  console.error('applyScheduleUpdate (RPC) failed', error);
  throw error;
}

export async function saveDayOrder(date: string, ids: string[], ms?: number): Promise<void> {
  await dataOf(getClient().rpc('set_day_order', { p_target_date: date, p_ordered_ids: ids }), ms);
}

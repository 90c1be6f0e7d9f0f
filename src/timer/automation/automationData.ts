import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { piecesOf } from '@/core/piecesOf';
import { readAllPages } from '@/core/readAllPages';
import type { AutoDoneCandidate } from './autoDone';
import type { StayShare } from './neighbourSplit';

const CALL_MS = 10_000;
const MOST_STAYS = 200;
const IDS_A_CALL = 50;
const MOST_VISITS = 200;

const COLUMNS = `id, status, archived, scheduled_date, sort_order, duration_minutes, assigned_to, helper_id,
  seasonal_plan_id, started_at, completed_at, property_id, lat, lng, clients(name, lat, lng)` as const;

/** The jobs of these days, as far as the member may see them. */
export const fetchJobsOfDays = (businessId: string, days: readonly string[], ms = CALL_MS) =>
  readAllPages(
    () =>
      getClient()
        .from('jobs')
        .select(COLUMNS)
        .eq('user_id', businessId)
        .in('scheduled_date', days)
        .not('archived', 'is', true)
        .order('id'),
    { ms },
  );

export const fetchBusinessPlace = async (businessId: string, ms = CALL_MS) =>
  dataOf(
    getClient().from('businesses').select('lat:home_lat, lng:home_lng').eq('id', businessId).maybeSingle(),
    ms,
  );

/** The owner's finished stays since `since` that weren't divided among neighbouring jobs yet, earliest first. */
export const fetchUnsplitStays = (ownerId: string, since: number) =>
  dataOf(
    getClient()
      .from('job_time_logs')
      .select('id, job_id, arrived_at')
      .match({ user_id: ownerId, worker_id: ownerId, source: 'auto', estimated: false })
      .is('removed_at', null)
      .not('departed_at', 'is', null)
      .gte('arrived_at', new Date(since).toISOString())
      .order('arrived_at')
      .limit(MOST_STAYS),
    CALL_MS,
  );

export async function fetchNewestVisits(jobIds: readonly string[], ms = CALL_MS) {
  const reads = piecesOf(jobIds, IDS_A_CALL).map((p_job_ids) =>
    dataOf(getClient().rpc('get_job_time_visits', { p_job_ids, p_limit: MOST_VISITS }), ms),
  );
  return (await Promise.all(reads)).flat();
}

export const applySplit = (visitId: string, shares: readonly StayShare[]): Promise<undefined> =>
  dataOf(
    getClient().rpc('apply_neighbour_split', {
      p_visit_id: visitId,
      p_shares: shares.map((share) => ({ ...share })),
    }),
    CALL_MS,
  );

export const autoCompleteJobs = (jobs: readonly AutoDoneCandidate[]): Promise<undefined> =>
  dataOf(
    getClient().rpc('auto_complete_jobs', {
      p_job_ids: jobs.map(({ jobId }) => jobId),
      p_started_ats: jobs.map(({ startedAt }) => startedAt),
      p_completed_ats: jobs.map(({ completedAt }) => completedAt),
      p_days: jobs.map(({ day }) => day),
    }),
    CALL_MS,
  );

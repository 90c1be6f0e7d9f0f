import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { nextVersion } from '@/jobs/job';
import { updateJobsOnline, writeJobsOnline } from '@/jobs/writes/writeOnline';
import { jobsOf } from '../move/moveData';
import { crewOfJob } from './jobCrew';
import type { AssignRecord, JobCrew } from './types';

const READ_MS = 10_000;
const QUICK_READ_MS = 8000;
const HELPER_CALL_MS = 12_000;
const IDS_LOOKED_UP = 200;
/** After a longer stay, the phone has probably missed the departure. */
const OPEN_VISIT_MS = 12 * 3_600_000;

/** Jobs where somebody has arrived and not left. If the read fails, `started_at` still shows most of them. */
export async function loadOpenVisits(businessId: string, ids: readonly string[]): Promise<Set<string>> {
  if (!ids.length) return new Set();
  const visits = await dataOf(
    getClient()
      .from('job_time_logs')
      .select('job_id')
      .eq('user_id', businessId)
      .in('job_id', ids.slice(0, IDS_LOOKED_UP))
      .is('departed_at', null)
      .is('corrected_departed_at', null) // set by hand if the phone missed the departure
      .gte('arrived_at', new Date(Date.now() - OPEN_VISIT_MS).toISOString()),
    QUICK_READ_MS,
  ).catch(() => []);
  return new Set(visits.map(({ job_id }) => job_id));
}

const GUARD_COLUMNS =
  'id, status, archived, scheduled_date, assigned_to, helper_id, updated_at, payment_status, started_at, completed_at';

export const readCurrent = (businessId: string, jobId: string, ms = READ_MS) =>
  dataOf(jobsOf(businessId, GUARD_COLUMNS).eq('id', jobId).maybeSingle(), ms);

/** Who the backend has on the job; null when that can't be found out. */
export async function probeCrew(businessId: string, jobId: string): Promise<JobCrew | null> {
  const row = await readCurrent(businessId, jobId, QUICK_READ_MS).catch(() => null);
  return row && crewOfJob(row);
}

/** Returns false if the job has changed since `version`. */
export async function updateCrew(businessId: string, change: AssignRecord, version: string | null) {
  const required = Object.entries({
    user_id: businessId,
    status: 'pending',
    scheduled_date: change.date,
    updated_at: version,
    ...change.from,
  });
  const rows = await updateJobsOnline(
    [change.id],
    { ...change.to, updated_at: nextVersion(version) },
    (update) =>
      required.reduce(
        (guarded, [column, value]) => guarded.filter(column, value === null ? 'is' : 'eq', value),
        update.not('archived', 'is', true),
      ),
  );
  return rows.length > 0;
}

/** One member's jobs of one day. */
export interface MemberDay {
  businessId: string;
  memberId: string;
  scheduledDate: string;
}

/** Sets the run's helper; null removes the helpers. Returns how many jobs changed. */
export async function saveRunHelper(
  run: MemberDay,
  jobIds: string[],
  helperId: string | null,
  replaces: boolean,
) {
  const call = {
    p_business_id: run.businessId,
    p_scheduled_date: run.scheduledDate,
    p_owner_id: run.memberId,
    p_helper_id: helperId,
    p_overwrite: replaces,
  };
  const count = await writeJobsOnline(jobIds, () =>
    dataOf(getClient().rpc('bulk_assign_helper', call), HELPER_CALL_MS),
  );
  return typeof count === 'number' ? count : 0;
}

import { toast, toastError, toastSuccess } from '@/core/dialogs';
import { humanizeDbError } from '@/core/dbErrors';
import { getCachedBusinessId, isOwnerOrOffice } from '@/core/identity';
import type { ShownStatus, PaymentStatus } from '@/core/states';
import { t, tPlural, type TextKey } from '@/i18n/messages';
import { normalizeFrequency } from '@/jobs/frequencies';
import { promptRecurringDateScope } from '@/jobs/series/moveScope';
import { reanchorSeries } from '@/jobs/series/reanchor';
import type { ReanchorIntent, RecurringDateScope } from '@/jobs/types';
import { writeJob } from '@/jobs/writes/writeJob';
import { isBegun } from '@/jobs/times/steps';
import { clockTime } from '@/i18n/dates';
import { minutesToTimeStr, parseFixedTime } from '@/core/clock';
import type { LockNote, OptimizeFailure, OptimizeRouteResult } from '../optimiser/types';
import { storedManualJobTime } from './manualTime';

// A job can be locked to a time of its day. The run is then timed and ordered around it.

/** A job as screens hold it (`clientId`), or as its row (`client_id`). */
export interface LockableJob {
  id: string;
  status?: ShownStatus | null;
  started_at?: string | null;
  completed_at?: string | null;
  payment_status?: PaymentStatus | null;
  fixed_start_time?: string | null;
  frequency?: string | null;
  seasonal_plan_id?: string | null;
  updated_at?: string | null;
  clientId?: string | null;
  client_id?: string | null;
  service_type?: string | null;
  price?: number | null;
  duration_minutes?: number | null;
  scheduled_date?: string | null;
}

/** Whether the signed-in member may lock or unlock the job now. */
export const canLockJob = (job?: Omit<LockableJob, 'id'> | null): boolean =>
  !!job && isOwnerOrOffice() && job.status === 'pending' && !isBegun(job) && job.payment_status !== 'paid';

/** "07:30", or null. */
export const currentLock = (job: Pick<LockableJob, 'fixed_start_time'>): string | null =>
  storedManualJobTime(job.fixed_start_time);

/** The patch that locks a job to a time such as "07:30"; null unlocks it. */
export const lockUpdate = (time: string | null): { fixed_start_time: string | null } => ({
  fixed_start_time: time,
});

/** A minute of the day as "07:30"; null for a number outside the day. */
export function minutesToClock(minutes?: number | null): string | null {
  const isOfDay = typeof minutes === 'number' && minutes >= 0 && Math.round(minutes) < 24 * 60;
  return isOfDay ? minutesToTimeStr(minutes) : null;
}

/** Whether to ask if the series' later visits get the new time too. */
const lockNeedsScope = (job: LockableJob, time: string | null): boolean =>
  parseFixedTime(time) !== parseFixedTime(job.fixed_start_time) && !!job.frequency && !job.seasonal_plan_id;

const askLockScope = async (job: LockableJob, time: string | null): Promise<RecurringDateScope> =>
  lockNeedsScope(job, time) ? promptRecurringDateScope() : 'this_one';

/** Returns "queued" if the lock waits on the phone. Throws if the backend refuses it. */
export async function writeJobLock(
  job: LockableJob,
  time: string | null,
  scope: RecurringDateScope,
  businessId: string,
): Promise<'saved' | 'queued'> {
  const series =
    scope === 'all_following' && !job.seasonal_plan_id ? reanchorFor(job, time, businessId) : undefined;
  const written = await writeJob({
    id: job.id,
    patch: lockUpdate(time),
    known: job.updated_at,
    reanchor: series,
  });
  if (written === 'queued') return written;
  if (written === 'refused') throw new Error(t('lockJobs.saveFailed'));
  if (series) await reanchorSeries(series);
  return 'saved';
}

/** The request that gives the later visits of the series the same time. */
function reanchorFor(job: LockableJob, time: string | null, businessId: string): ReanchorIntent | undefined {
  const clientId = job.clientId || job.client_id;
  const day = job.scheduled_date;
  if (!clientId || !day) return undefined;
  return {
    businessId,
    jobId: job.id,
    clientId,
    serviceType: job.service_type ?? '',
    price: job.price ?? 0,
    durationMinutes: job.duration_minutes ?? 0,
    frequency: normalizeFrequency(job.frequency),
    newDate: day,
    originalDate: day,
    keepsRhythm: true,
    inheritTemplate: true,
    changed: ['fixed_start_time'],
    expectedFixedStartTime: time,
  };
}

/** Locks a job, or unlocks it if `time` is null, and tells the user. Resolves with whether it was saved. */
export async function saveSingleLock(job: LockableJob, time: string | null): Promise<boolean> {
  const businessId = getCachedBusinessId();
  if (!businessId) return refuse();
  const scope = await askLockScope(job, time);
  if (scope === 'cancel') return false;
  try {
    const outcome = await writeJobLock(job, time, scope, businessId);
    if (outcome === 'queued') toast(t('alerts.savedOfflineSync'));
    else if (time) toastSuccess(t('lockJobs.saved', { time: clockTime(time) }));
    else toastSuccess(t('lockJobs.unlocked'));
    return true;
  } catch (failure) {
    return refuse(failure);
  }
}

function refuse(failure?: unknown): false {
  toastError(humanizeDbError(failure, t('lockJobs.saveFailed')));
  return false;
}

export interface LockChange {
  job: LockableJob;
  time: string | null;
}

/** Saves the locks that were changed along with a run's order. Save the order only if this resolves with true. */
export async function saveReorderLocks(changes: readonly LockChange[]): Promise<boolean> {
  const businessId = getCachedBusinessId();
  if (!businessId) return refuse();

  // Ask all questions first, so that cancelling one leaves nothing half saved.
  const answered = [];
  for (const { job, time } of changes) {
    const scope = await askLockScope(job, time);
    if (scope === 'cancel') {
      toast(t('lockJobs.nothingSaved'));
      return false;
    }
    answered.push({ job, time, scope });
  }

  let written = 0;
  try {
    for (const { job, time, scope } of answered) {
      await writeJobLock(job, time, scope, businessId);
      written += 1;
    }
    return true;
  } catch (failure) {
    if (!written) return refuse(failure);
    toastError(t('lockJobs.partialSaved'));
    return false;
  }
}

const REFUSALS = new Map<OptimizeFailure | undefined, TextKey>([
  ['lock_too_tight', 'lockJobs.tooTight'],
  ['helper_lock', 'lockJobs.helperLock'],
  ['shared_lock', 'lockJobs.sharedLock'],
]);

/** The notice about a day's locks after the optimiser ran. `nameOf` returns a job's name. */
export function optimiseLockNotice(
  result: Partial<OptimizeRouteResult>,
  nameOf: (jobId: string) => string,
): { text: string; isError: boolean } {
  const about = ({ lockId, lockTime }: LockNote) => ({
    time: lockTime ? clockTime(lockTime) : '',
    name: nameOf(lockId),
  });
  const { reason, lockId, lockTime, tooTight, helperBlocked, overdue, spill } = result;
  const refusal = REFUSALS.get(reason);
  if (refusal && lockId)
    return { text: t(refusal, about({ lockId, lockTime: lockTime ?? null })), isError: true };
  const texts = [
    tooTight && t('lockJobs.tooTightRun', about(tooTight)),
    helperBlocked && t('lockJobs.helperLock', about(helperBlocked)),
    overdue && t('lockJobs.overdue', about(overdue)),
    spill && tPlural('lockJobs.spill', spill.count, about(spill)),
  ];
  return { text: texts.filter(Boolean).join(' '), isError: !!(tooTight || helperBlocked) };
}

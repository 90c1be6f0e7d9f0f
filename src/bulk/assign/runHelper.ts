import { t, tPlural } from '@/i18n/messages';
import { isOfflineFailure } from '@/core/net';
import type { Job } from '@/jobs/job';
import { queueJobChange } from '@/jobs/writes/writeJob';
import { NotSentError } from '@/jobs/writes/writeOnline';
import { loadJobsByIds } from '../move/moveData';
import { type MemberDay, saveRunHelper } from './assignData';
import { isHelperLocked } from './jobCrew';
import type { Worker } from './types';

// One helper for a member's day. `bulk_assign_helper` picks its jobs by the same rules.

export type DayJob = Pick<Job, 'id' | 'assigned_to' | 'helper_id' | 'payment_status' | 'updated_at'> & {
  status: string;
  helper_name?: string | null;
};

/** Unassigned work is the business owner's, and nobody else's. */
export const jobsWithChangeableHelper = (
  jobs: readonly DayJob[],
  { businessId, memberId }: MemberDay,
): DayJob[] =>
  jobs.filter(
    (job) => job.status === 'pending' && (job.assigned_to || businessId) === memberId && !isHelperLocked(job),
  );

/** The jobs that would get this helper, or lose theirs if `helperId` is null. */
export const jobsToChange = (run: readonly DayJob[], helperId: string | null, replaces: boolean): DayJob[] =>
  run.filter(({ helper_id }) => (helper_id ? helper_id !== helperId && (replaces || !helperId) : !!helperId));

interface HelperChange extends MemberDay {
  run: readonly DayJob[];
  /** If the id is null, helpers are removed, and `name` is the removed helper's. */
  helper: Worker;
  replaces: boolean;
  isOffline: boolean;
}

/** Returns what happened, in words. */
export async function changeRunHelper(change: HelperChange): Promise<string> {
  const { helper, isOffline } = change;
  const count = await (isOffline ? queueChanges(change) : saveChanges(change));
  if (!helper.id && !count) return t('runHeader.awNoWorkerToRemove');
  const key = helper.id ? 'runHeader.awAddedResult' : 'runHeader.awRemovedResult';
  const result = tPlural(key, count, { name: helper.name });
  return isOffline ? `${result} ${t('runHeader.awSyncNote')}` : result;
}

async function saveChanges(change: HelperChange): Promise<number> {
  const { run, helper, replaces, businessId } = change;
  const idsOf = (jobs: readonly DayJob[]) => jobs.map(({ id }) => id);
  try {
    return await saveRunHelper(change, idsOf(run), helper.id, replaces);
  } catch (failure) {
    if (failure instanceof NotSentError || !isOfflineFailure(failure)) throw failure;
    // Perhaps only the answer was lost. The call changes all of its jobs or none.
    const ids = idsOf(jobsToChange(run, helper.id, replaces));
    const jobs = await loadJobsByIds(businessId, ids).catch(() => null);
    if (!jobs) throw new Error(tPlural('assignJobs.unknownResult', ids.length));
    const changed = jobs.filter(({ helper_id }) => helper_id === helper.id);
    if (!changed.length) throw failure;
    return changed.length;
  }
}

async function queueChanges({ run, helper, replaces, memberId }: HelperChange): Promise<number> {
  const patch = helper.id ? { assigned_to: memberId, helper_id: helper.id } : { helper_id: null };
  let count = 0;
  for (const { id, updated_at } of jobsToChange(run, helper.id, replaces)) {
    if ((await queueJobChange({ id, patch, known: updated_at })) !== 'refused') count += 1;
  }
  return count;
}

import { getClient } from '@/core/backend/state';
import { where } from '@/core/edits';
import { dataOf } from '@/core/net';
import { type AddConditions, updateJobsWith } from '@/core/offline/jobsUpdate';
import { CLOSED_STATUSES } from '@/core/states';
import type { JobUpdate } from '../job';
import type { JobChange } from './types';

export type { AddConditions };

const READ_MS = 8000;
/** How many ids fit into the address of a request. */
const IDS_PER_READ = 100;

/** Call it within `writeJobsOnline` or `writeJobsAtOnce` if the update gives the jobs a new version. */
export const jobsUpdate = (patch: JobUpdate, client = getClient()) => updateJobsWith(client, patch);

export const conditionsOf =
  ({ patch, seen, whilePending }: JobChange): AddConditions =>
  (update) => {
    // A change of a deleted job is refused. The refusal warns a member who still sees the job, and might drive there.
    const guarded = where(update, { archived: false, ...seen });
    if (patch.status === 'completed') return guarded.notIn('status', CLOSED_STATUSES);
    return whilePending || patch.status === 'skipped' ? guarded.eq('status', 'pending') : guarded;
  };

/** Jobs that can't be read are left out: the next load brings them. */
export async function fetchJobRows(ids: string[]) {
  const reads = [];
  for (let start = 0; start < ids.length; start += IDS_PER_READ) {
    const some = ids.slice(start, start + IDS_PER_READ);
    reads.push(dataOf(getClient().from('jobs').select('*').in('id', some), READ_MS).catch(() => []));
  }
  return (await Promise.all(reads)).flat();
}

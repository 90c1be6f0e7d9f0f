import { requireBusinessId } from '@/core/identity';
import { loadTeamDirectory } from '@/core/teamDirectory';
import { sendWaitingTaps } from '@/jobs/writes/writeOnline';
import { listableJobs } from '../move/choices';
import { wakingUpError } from '../move/flow/opening';
import { loadJobsByIds } from '../move/moveData';
import { loadOpenVisits } from './assignData';
import type { ListedJob } from './types';

const DIRECTORY_MS = 8000;

export type KnownJobWindow = Pick<ListedJob, 'id' | 'calculated_window'>;

/** Reads the `seeds` again, and leaves out jobs that aren't open on that day any more. */
export async function loadAssignDay(date: string, seeds: readonly KnownJobWindow[]) {
  const businessId = requireBusinessId(wakingUpError());
  const windows = new Map(seeds.map((seed) => [seed.id, seed.calculated_window]));
  await sendWaitingTaps([...windows.keys()]);
  const [rows, directory] = await Promise.all([
    loadJobsByIds(businessId, [...windows.keys()]),
    // Without a directory, the caller's names are shown.
    loadTeamDirectory(businessId, { timeoutMs: DIRECTORY_MS }).catch(() => null),
  ]);
  const jobs: ListedJob[] = listableJobs(rows, date).map((job) => ({
    ...job,
    calculated_window: windows.get(job.id),
  }));
  const onSite = await loadOpenVisits(
    businessId,
    jobs.map(({ id }) => id),
  );
  return { jobs, directory, onSite };
}

export type AssignDay = Awaited<ReturnType<typeof loadAssignDay>>;

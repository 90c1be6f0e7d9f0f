import type { TextKey } from '@/i18n/messages';
import { currentLock, type LockableJob } from '@/scheduling/locks/jobLocks';
import { acceptDrop, inTimeOrder, placeLockedRow } from '@/scheduling/locks/lockedRows';

// An unsaved new order of the run, with its locks.

export interface ReorderJob extends LockableJob {
  clientName?: string | null;
  address?: string | null;
  assigned_to?: string | null;
  assigned_to_name?: string | null;
  assigned_to_color?: string | null;
  calculated_window?: string | null;
}

/** Works out each job's time window (`calculated_window`) for this order of the jobs. */
export type Retime<Job> = (rows: readonly Job[]) => Job[];

export interface Draft<Job> {
  rows: readonly Job[];
  /** The ids in their stored order. */
  baseline: readonly string[];
  /** By job id; null unlocks. */
  lockEdits: ReadonlyMap<string, string | null>;
  noticeKey: TextKey | null;
}

export function newDraft<Job extends ReorderJob>(jobs: readonly Job[]): Draft<Job> {
  const rows = inTimeOrder(jobs, currentLock);
  const noticeKey = rows === jobs ? null : 'lockJobs.reordered';
  return { rows, baseline: jobs.map(({ id }) => id), lockEdits: new Map(), noticeKey };
}

export function shownLockOf(
  { lockEdits }: Pick<Draft<unknown>, 'lockEdits'>,
  row: ReorderJob,
): string | null {
  const edit = lockEdits.get(row.id);
  return edit === undefined ? currentLock(row) : edit;
}

export const lockChanges = <Job extends ReorderJob>(draft: Draft<Job>) =>
  draft.rows
    .map((job) => ({ job, time: shownLockOf(draft, job) }))
    .filter(({ job, time }) => time !== currentLock(job));

export const isChanged = (draft: Draft<ReorderJob>): boolean =>
  lockChanges(draft).length > 0 || draft.rows.some(({ id }, place) => id !== draft.baseline[place]);

export function withDrop<Job extends ReorderJob>(
  draft: Draft<Job>,
  order: readonly Job[],
  retime?: Retime<Job>,
): Draft<Job> {
  const { rows, refused } = acceptDrop(draft.rows, order, (row) => shownLockOf(draft, row));
  return refused
    ? { ...draft, noticeKey: 'lockJobs.dropRefused' }
    : retimed({ ...draft, rows, noticeKey: null }, retime);
}

/** A locked job moves to the place of its time. An unlocked job stays where it is. */
export function withLock<Job extends ReorderJob>(
  draft: Draft<Job>,
  jobId: string,
  time: string | null,
  retime?: Retime<Job>,
): Draft<Job> {
  const edited = { ...draft, lockEdits: new Map(draft.lockEdits).set(jobId, time) };
  if (time === null) return edited;
  return retimed(
    { ...edited, rows: placeLockedRow(draft.rows, jobId, time, (row) => shownLockOf(edited, row)) },
    retime,
  );
}

/**
 * Works out the rows' time windows, with the locked start times as the user has edited them. The returned rows still
 * have their stored start times: `lockChanges` compares the edits with these.
 */
function retimed<Job extends ReorderJob>(draft: Draft<Job>, retime?: Retime<Job>): Draft<Job> {
  if (!retime) return draft;
  const timed = retime(draft.rows.map((row) => ({ ...row, fixed_start_time: shownLockOf(draft, row) })));
  const rows = timed.map((row, place) => ({ ...row, fixed_start_time: draft.rows[place]?.fixed_start_time }));
  return { ...draft, rows };
}

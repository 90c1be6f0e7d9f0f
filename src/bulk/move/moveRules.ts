import { totalMinutes } from '../../../supabase/functions/_shared/minutesOrUsual';
import { isOneOf, SETTLED_OR_SETTLING_STATES } from '@/core/states';
import type { Job } from '@/jobs/job';
import { type Crewed, jobsWith, peopleOf } from '@/jobs/crewOf';
import type { BulkMove, BulkMoveSet } from './types';

type Payable = Partial<Pick<Job, 'payment_status'>>;
type Placed = Pick<Job, 'id' | 'scheduled_date'> & { sort_order?: number | null };

/** Whether the job's payment lets `runBulkMove` move it. */
export const isMovable = (job: Payable): boolean => !isOneOf(SETTLED_OR_SETTLING_STATES, job.payment_status);

export const splitEligibility = <Each extends Payable>(jobs: Each[]) => ({
  movable: jobs.filter(isMovable),
  blocked: jobs.filter((job) => !isMovable(job)),
});

/** For a job that isn't billed or seasonal, whether the later visits of its series can move with it. */
export const isReanchorable = (job: Pick<Job, 'frequency' | 'clientId'>): boolean =>
  !!job.frequency && job.frequency !== 'Daily' && !!job.clientId;

type Work = Crewed & { duration_minutes?: number | null };

/** The people on the `coming` jobs who would have more than `maxMinutes` of work, with the jobs already `there`. */
export const overbookedPeople = (
  coming: readonly Work[],
  there: readonly Work[],
  maxMinutes: number,
  ownerId: string,
): string[] =>
  [...new Set(coming.flatMap((job) => peopleOf(job, ownerId)))].filter(
    (person) => totalMinutes(jobsWith([person], [...there, ...coming], ownerId)) > maxMinutes,
  );

/** Puts the jobs, in their order, at the end of a day whose highest `sort_order` is `base`. */
export function buildMerge(jobs: Placed[], date: string, base: number): BulkMoveSet {
  const ordered = [...jobs].sort((a, b) => (a.sort_order ?? 0) - (b.sort_order ?? 0));
  return {
    moves: ordered.map(({ id }, index) => ({ id, scheduled_date: date, sort_order: base + index + 1 })),
    undo: ordered.map(placeOf),
  };
}

const placeOf = ({ id, scheduled_date, sort_order }: Placed): BulkMove => ({
  id,
  scheduled_date: scheduled_date!,
  sort_order: sort_order ?? 0,
});

/** Swaps the jobs of two days. They go after the highest `sort_order` of their new day. */
export function buildSwap(
  jobs: Placed[],
  targetJobs: Placed[],
  date: string,
  targetDate: string,
  base: number,
  targetBase: number,
): BulkMoveSet {
  const there = buildMerge(jobs, targetDate, targetBase);
  const back = buildMerge(targetJobs, date, base);
  return { moves: [...there.moves, ...back.moves], undo: [...there.undo, ...back.undo] };
}

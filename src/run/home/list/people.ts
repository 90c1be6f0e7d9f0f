import { sumOfPrices } from '@/jobs/prices';
import { isNotSkipped } from '@/jobs/status';
import type { HomeScope } from '../scope';
import type { HomeJob } from '../types';
import { isInFilter, type PersonFilter } from '@/scheduling/runLead';

type Names = ReadonlyMap<string, string>;

/** Sets whose jobs are shown. The sheets for assigning and moving jobs show this person's `name`. */
export type PickPerson = (filter: PersonFilter, name: string) => void;

/**
 * Everybody's jobs that are booked for the viewed day. `rawJobs` may also have jobs of other days that were finished
 * today.
 */
export const everybodysJobs = ({ data, day }: HomeScope): HomeJob[] =>
  data.rawJobs.filter((job) => job.scheduled_date === day);

/**
 * Counts a day's jobs for each chip. A job with a helper is counted for both people. The chosen person keeps a chip
 * even without jobs, or the empty run would seem to be everybody's.
 */
export function chipCounts(dayJobs: readonly HomeJob[], names: Names, chosen: PersonFilter) {
  const booked = dayJobs.filter(isNotSkipped);
  const countOf = (filter: PersonFilter) => booked.filter((job) => isInFilter(job, filter)).length;
  return {
    all: booked.length,
    members: [...names]
      .map(([id, name]) => ({ id, name, count: countOf(id) }))
      .filter(({ id, count }) => count || id === chosen),
    unassigned: countOf(null),
  };
}

function progressOf(jobs: readonly HomeJob[]) {
  const done = jobs.filter(({ status }) => status === 'completed');
  const earning = done.filter((job) => job.payment_status !== 'prepaid' && !job.quote_visit_id);
  return { done: done.length, total: jobs.length, earned: sumOfPrices(earning) };
}

export function crewProgress(dayJobs: readonly HomeJob[], names: Names) {
  const assigned = dayJobs.filter(({ assigned_to }) => assigned_to && names.has(assigned_to));
  const byOperator = [...names]
    .map(([id, name]) => ({ id, name, ...progressOf(assigned.filter((job) => job.assigned_to === id)) }))
    .filter(({ total }) => total);
  return { ...progressOf(assigned), byOperator };
}

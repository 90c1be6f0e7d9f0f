import type { ShownJob } from '@/jobs/cachedJobs';
import { type DayMap, mapDays } from './weekSchedule';

type Jobs = readonly { id: string }[];

/** The place among the day's other jobs for a slot of its column, which counts the moving job's card too. */
export function dropIndexOf(slot: number, column: Jobs, jobId: string): number {
  const from = column.findIndex(({ id }) => id === jobId);
  return from >= 0 && from < slot ? slot - 1 : slot;
}

export function withJobAt(days: DayMap, job: ShownJob, day: string, index: number): DayMap {
  const others = mapDays(days, (jobs) => jobs.filter(({ id }) => id !== job.id));
  const jobs = [...(others[day] ?? [])];
  jobs.splice(index, 0, { ...job, scheduled_date: day });
  return { ...others, [day]: jobs };
}

/**
 * The day's ids with the job ahead of the first card after the drop that has a place in the order, else last.
 * The screen shows skipped visits, which have none, and may hide other members' jobs, which have one.
 */
export function orderAfterDrop(stored: Jobs, shown: Jobs, jobId: string, index: number): string[] {
  const ids = stored.map(({ id }) => id);
  const next = shown.slice(Math.max(index, 0)).find(({ id }) => ids.includes(id));
  ids.splice(next ? ids.indexOf(next.id) : ids.length, 0, jobId);
  return ids;
}

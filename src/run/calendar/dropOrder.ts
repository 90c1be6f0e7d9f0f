import type { ShownJob } from '@/jobs/cachedJobs';
import { type DayMap, mapDays } from './weekSchedule';

type Jobs = readonly { id: string }[];

/** Converts a slot in a day's column to an index among the day's other jobs. Slots count the moved job too. */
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
 * Inserts the dropped job into the day's stored order, before the job that follows it on screen. Skipped visits on
 * screen are passed over, as the stored order doesn't have them.
 */
export function orderAfterDrop(stored: Jobs, shown: Jobs, jobId: string, index: number): string[] {
  const ids = stored.map(({ id }) => id);
  const next = shown.slice(Math.max(index, 0)).find(({ id }) => ids.includes(id));
  ids.splice(next ? ids.indexOf(next.id) : ids.length, 0, jobId);
  return ids;
}

import type { ShownJob } from '@/jobs/cachedJobs';
import { type DayMap, mapDays } from './weekSchedule';

type Jobs = readonly { id: string }[];

/** Converts a slot of a day's column into a place among the day's other jobs: slots count the moving job's card too. */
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
 * Puts the dropped job into the stored order: before the next card on screen that has a place there, else last. Skipped
 * visits are only on screen, and other members' jobs may be only in the order.
 */
export function orderAfterDrop(stored: Jobs, shown: Jobs, jobId: string, index: number): string[] {
  const ids = stored.map(({ id }) => id);
  const next = shown.slice(Math.max(index, 0)).find(({ id }) => ids.includes(id));
  ids.splice(next ? ids.indexOf(next.id) : ids.length, 0, jobId);
  return ids;
}

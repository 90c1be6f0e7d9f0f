import type { VisitTimes } from './dayPlan';

/** By worker, then by job */
export type WorkerVisits = Record<string, Record<string, VisitTimes>>;

/**
 * When each worker was at each job. With `days`, visits from before a job moved to its day are left out. Unless
 * `strict`, a failure gives fewer visits.
 */
export async function loadVisits(
  _jobIds: readonly string[],
  _strict = false,
  _days?: { dayOfJob: Readonly<Record<string, string | null>>; tz: string },
): Promise<WorkerVisits> {
  throw new Error('not built yet');
}

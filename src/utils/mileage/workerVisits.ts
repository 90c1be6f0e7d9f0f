import { instantOf } from '@/jobs/times/timerRules';
import { getJobTimeVisits, refreshJobTimeVisits } from '@/timer/store/jobVisits';
import { isHistoryTime } from '@/jobs/times/recordedVisits';
import type { VisitTimes } from './dayPlan';

/** By worker, then by job */
export type WorkerVisits = Record<string, Record<string, VisitTimes>>;

/**
 * Each worker's first visit to each job. With `days`, visits from before a job's day are left out. If the visits can't
 * be loaded, the phone's copies are used or, with `strict`, it throws.
 */
export async function loadVisits(
  jobIds: readonly string[],
  strict = false,
  days?: { dayOfJob: Readonly<Record<string, string | null>>; tz: string },
): Promise<WorkerVisits> {
  const orNone = (failure: unknown) => {
    if (strict) throw failure;
    return [];
  };
  await refreshJobTimeVisits(jobIds).catch(orNone);
  const visits: WorkerVisits = {};
  for (const visit of await getJobTimeVisits(jobIds).catch(orNone)) {
    const { job_id, worker_id, arrived_at } = visit;
    if (visit.ignored || (days && isHistoryTime(arrived_at, days.dayOfJob[job_id], days.tz))) continue;
    const ofWorker = (visits[worker_id] ??= {});
    const first = ofWorker[job_id];
    if (first && instantOf(first.arrivedAt) <= instantOf(arrived_at)) continue;
    ofWorker[job_id] = { arrivedAt: arrived_at, departedAt: visit.departed_at };
  }
  return visits;
}

import type { TimerGuard } from '@/core/offline/queue';
import { AUTOTIMER_RULES, instantOf } from './rules';
import { isHistoryTime, type JobTimeVisit } from './visits';

// A job's timer is its `started_at` and `completed_at`: with a start and no stop it runs.

/** A change of one job's timer that follows from an arrival or a departure. */
export interface TimerStep {
  jobId: string;
  /** A stop of null takes an earlier one away. */
  patch: { started_at?: string; completed_at?: string | null };
  kind: 'start' | 'stop' | 'start_stop';
  /** The departure that stops the timer was concluded, not seen. */
  inferred: boolean;
  guard: TimerGuard;
}

type Maybe = string | null | undefined;

export interface TimedJob {
  id: string;
  status?: Maybe;
  archived?: boolean | null;
  assigned_to?: Maybe;
  scheduled_date?: Maybe;
  started_at?: Maybe;
  completed_at?: Maybe;
}

/** A start from before the job's day is a leftover, unless the work simply runs past midnight. */
export function isCurrentTimer(
  startedAt: Maybe,
  completedAt: Maybe,
  scheduledDate: Maybe,
  zone: string,
  now = Date.now(),
): boolean {
  const start = instantOf(startedAt);
  if (Number.isNaN(start)) return false;
  return (
    !isHistoryTime(startedAt, scheduledDate, zone) ||
    (!completedAt && now - start <= AUTOTIMER_RULES.maxRealVisitMs)
  );
}

/** Work that was given to nobody is the owner's. */
export const runsJob = (job: Pick<TimedJob, 'assigned_to'>, userId: Maybe, businessId: Maybe): boolean =>
  !!userId && (job.assigned_to || businessId) === userId;

/** A job that has changed since its step was planned stays as it is. Of two steps for a job the later counts. */
export function applyTimerSteps<Timed extends TimedJob>(
  jobs: readonly Timed[],
  steps: readonly TimerStep[],
): Timed[] {
  const byJob = new Map(steps.map((step) => [step.jobId, step]));
  return jobs.map((job) => {
    const step = byJob.get(job.id);
    if (!step || !isAsPlanned(job, step.guard)) return job;
    const { started_at = job.started_at, completed_at = job.completed_at } = step.patch;
    return { ...job, started_at, completed_at };
  });
}

const isAsPlanned = (job: TimedJob, { startedAt, running, scheduledDate, lead }: TimerGuard): boolean =>
  job.status === 'pending' &&
  !job.archived &&
  (job.started_at ?? null) === startedAt &&
  !(running && job.completed_at) &&
  (scheduledDate === undefined || (job.scheduled_date ?? null) === scheduledDate) &&
  (lead === undefined || (job.assigned_to ?? null) === lead);

export interface TimerContext {
  business: string;
  user: string;
  /** Jobs with pending neighbours: their timers don't start by themselves. */
  neighbours?: ReadonlySet<string>;
}

export function planTimerSteps(
  _jobs: readonly TimedJob[],
  _visitsByJob: ReadonlyMap<string, readonly JobTimeVisit[]>,
  _workerId: string,
  _zone: string,
  _handledMarks: ReadonlySet<string>,
  _now = Date.now(),
  _neighbours?: ReadonlySet<string>,
): { steps: TimerStep[]; marks: string[] } {
  throw new Error('not built yet');
}

/** Answers the steps that were written. `write` throws when its step must be planned again later. */
export async function runTimerAutomation(
  _jobs: readonly TimedJob[],
  _visitsByJob: ReadonlyMap<string, readonly JobTimeVisit[]>,
  _context: TimerContext,
  _zone: string,
  _write: (step: TimerStep) => Promise<unknown>,
  _now = Date.now(),
  _onPlanned?: (steps: TimerStep[]) => void,
): Promise<TimerStep[]> {
  throw new Error('not built yet');
}

export interface TimerOrigin {
  startSource: 'auto' | 'manual' | null;
  stopSource: 'auto' | 'manual' | 'inferred' | null;
  /** The visits from which the times come. */
  linked: JobTimeVisit[];
}

export function describeTimer(
  _startedAt: Maybe,
  _completedAt: Maybe,
  _visits: readonly JobTimeVisit[],
): TimerOrigin {
  throw new Error('not built yet');
}

import { resolveBusinessTz } from '@/core/businessDay';
import type { TimerGuard } from '@/core/offline/queue';
import { AUTOTIMER_RULES, CLOCK_LEAD_MS, instantOf, MINUTE_MS, sameInstant } from './timerRules';
import { isHistoryTime, type JobTimeVisit, visitKey } from './recordedVisits';

// A job's timer is its `started_at` and `completed_at`: with a start and no stop it runs.

/** A change of one job's timer that follows from an arrival or a departure. */
export interface TimerStep {
  jobId: string;
  /** `completed_at: null` removes an earlier stop. */
  patch: { started_at?: string; completed_at?: string | null };
  kind: 'start' | 'stop' | 'start_stop';
  /** The departure that stops the timer is a guess. */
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

/** A start before the job's day counts only while the timer still runs. */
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

export const isBegun = ({ started_at, completed_at, scheduled_date }: Omit<TimedJob, 'id'>): boolean =>
  isCurrentTimer(started_at, completed_at, scheduled_date, resolveBusinessTz());

/** Work that was given to nobody is the owner's. */
export const runsJob = (job: Pick<TimedJob, 'assigned_to'>, userId: Maybe, businessId: Maybe): boolean =>
  !!userId && (job.assigned_to || businessId) === userId;

/** A job that no longer fits its step stays as it is. If a job has two steps, the later one is applied. */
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

const { maxRealVisitMs, rejoinWindowMs } = AUTOTIMER_RULES;
/** Older visits no longer start or stop a timer. */
const LOOK_BACK_MS = 48 * 60 * MINUTE_MS;

/**
 * Plans which timers the worker's visits start and stop. Pass the returned `marks` in `handledMarks` next time: an
 * arrival or departure must count only once, or it would undo what people change later. `neighbours` has the ids of
 * jobs that are close to another open job. Their timers aren't started, as the phone can't tell at which of these jobs
 * the worker is.
 */
export function planTimerSteps(
  jobs: readonly TimedJob[],
  visitsByJob: ReadonlyMap<string, readonly JobTimeVisit[]>,
  workerId: string,
  zone: string,
  handledMarks: ReadonlySet<string>,
  now = Date.now(),
  neighbours?: ReadonlySet<string>,
): { steps: TimerStep[]; marks: string[] } {
  const marks: string[] = [];
  const isNew = (mark: string) => !handledMarks.has(mark) && !!marks.push(mark);
  const steps = jobs
    .filter(
      ({ status, archived, assigned_to }) =>
        status === 'pending' && !archived && (assigned_to || workerId) === workerId,
    )
    .flatMap((job) => {
      const visits = (visitsByJob.get(job.id) ?? [])
        .filter((visit) => visit.worker_id === workerId && canAct(visit, job, zone, now))
        .sort((a, b) => instantOf(a.arrived_at) - instantOf(b.arrived_at));
      return stepFor(job, visits, { zone, now, isNew, mayStart: !neighbours?.has(job.id) }) ?? [];
    });
  return { steps, marks };
}

function canAct(visit: JobTimeVisit, job: TimedJob, zone: string, now: number): boolean {
  if (visit.job_id !== job.id || visit.ignored || visit.sync_issue) return false;
  // A job may move to another day while its worker is there: the visit that started its timer still stops it.
  const isItsStart = sameInstant(visit.arrived_at, job.started_at);
  if (!isItsStart && isHistoryTime(visit.arrived_at, job.scheduled_date, zone)) return false;
  const arrived = instantOf(visit.arrived_at);
  if (!(arrived <= now + CLOCK_LEAD_MS && arrived >= now - LOOK_BACK_MS)) return false;
  if (!visit.departed_at) return now - arrived <= maxRealVisitMs;
  const length = instantOf(visit.departed_at) - arrived;
  return length > 0 && length <= maxRealVisitMs;
}

interface Planning {
  zone: string;
  now: number;
  /** Marks an arrival or a departure as handled. Returns whether it was new. */
  isNew: (mark: string) => boolean;
  mayStart: boolean;
}

function stepFor(
  job: TimedJob,
  visits: readonly JobTimeVisit[],
  { zone, now, isNew, mayStart }: Planning,
): TimerStep | null {
  const isCurrent = isCurrentTimer(job.started_at, job.completed_at, job.scheduled_date, zone, now);
  let [start, stop] = isCurrent ? [job.started_at, job.completed_at] : [];
  let startedBy: JobTimeVisit | undefined;
  let stoppedBy: JobTimeVisit | undefined;

  visits.forEach((visit, index) => {
    const { arrived_at, departed_at } = visit;
    if (isNew(`start:${visitKey(visit)}`) && !start && mayStart && !visit.inferred_arrival) {
      start = arrived_at;
      stop = null;
      startedBy = visit;
    }
    const departed = instantOf(departed_at);
    const mayComeBack = !visit.exit_proven && now - departed <= rejoinWindowMs;
    if (!departed_at || mayComeBack || !isNew(`stop:${visitKey(visit)}`)) return;
    const isBack = visits.slice(index + 1).some((later) => !later.departed_at);
    const length = departed - instantOf(start);
    if (stop || isBack || !(length > 0 && length <= maxRealVisitMs)) return;
    stop = departed_at;
    stoppedBy = visit;
  });

  if (!startedBy && !stoppedBy) return null;
  return {
    jobId: job.id,
    patch: startedBy ? { started_at: startedBy.arrived_at, completed_at: stop } : { completed_at: stop },
    kind: !startedBy ? 'stop' : stoppedBy ? 'start_stop' : 'start',
    inferred: !!stoppedBy?.inferred_exit,
    guard: {
      startedAt: job.started_at ?? null,
      running: !startedBy,
      scheduledDate: job.scheduled_date ?? null,
      lead: job.assigned_to ?? null,
    },
  };
}

export interface TimerOrigin {
  /** "manual" for a time that somebody tapped or typed. */
  startSource: 'auto' | 'manual' | null;
  stopSource: 'auto' | 'manual' | 'inferred' | null;
  /** The visits from which the times come. */
  linked: JobTimeVisit[];
}

export function describeTimer(
  startedAt: Maybe,
  completedAt: Maybe,
  visits: readonly JobTimeVisit[],
): TimerOrigin {
  if (!startedAt) return { startSource: null, stopSource: null, linked: [] };
  const counted = visits.filter(({ ignored }) => !ignored);
  const first = counted.find(({ arrived_at }) => sameInstant(arrived_at, startedAt));
  const last = counted.find(({ departed_at }) => sameInstant(departed_at, completedAt));
  const isTyped = (visit: JobTimeVisit, time: Maybe, recorded: Maybe) =>
    visit.source === 'manual' || !!visit.pending || !sameInstant(time, recorded);
  const isStartSeen = first && !isTyped(first, first.arrived_at, first.raw_arrived_at);
  const isStopSeen = last && !isTyped(last, last.departed_at, last.raw_departed_at);
  const stopSource = !isStopSeen ? 'manual' : last.inferred_exit ? 'inferred' : 'auto';
  return {
    startSource: isStartSeen ? 'auto' : 'manual',
    stopSource: completedAt ? stopSource : null,
    linked: counted.filter((visit) => visit === first || visit === last),
  };
}

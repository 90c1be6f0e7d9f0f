import { USUAL_MINUTES } from '../../../supabase/functions/_shared/minutesOrUsual';
import { getIsoDateInTz } from '@/core/businessDay';
import { compareTexts } from '@/core/compareTexts';
import { instantOf, MINUTE_MS, sameInstant } from '@/jobs/times/timerRules';
import type { JobTimeVisit } from '@/jobs/times/recordedVisits';
import { neighbourGroup, type PlacedJob } from './neighbours';

export interface DayJob extends PlacedJob {
  sort_order?: number | null;
  duration_minutes?: number | null;
}

export type SplitVisit = Pick<JobTimeVisit, 'id' | 'job_id' | 'worker_id' | 'arrived_at' | 'departed_at'> & {
  /** "auto" when missing. */
  source?: string;
  estimated?: boolean;
  ignored: boolean;
  correction_revision: number;
};

/** One job's part of a stay. A job gets several parts if another job, timed by hand, was done in between. */
export interface StayShare {
  job_id: string;
  arrived_at: string;
  departed_at: string;
}

export type SplitPlan =
  | { kind: 'none' | 'wait'; shares?: undefined }
  | { kind: 'split'; shares: StayShare[] };

interface Span {
  from: number;
  to: number;
}

/** How long to wait after a stay: the worker may come back, or still has to mark jobs as done. */
const SPLIT_SETTLE_MS = 10 * MINUTE_MS;
const LEAST_FREE_MS = MINUTE_MS;
const MOST_SHARES = 20;

/** Whether the job was timed by other means than this stay. */
function handTimed(job: PlacedJob, stay: Pick<JobTimeVisit, 'arrived_at' | 'departed_at'>): boolean {
  return (
    instantOf(job.completed_at) > instantOf(job.started_at) &&
    !sameInstant(job.started_at, stay.arrived_at) &&
    !sameInstant(job.completed_at, stay.departed_at)
  );
}

/** How an owner's stay is shared among the neighbouring jobs that were done during it. "wait": ask again later. */
export function planNeighbourSplit(
  stay: SplitVisit,
  dayJobs: readonly DayJob[],
  visits: readonly SplitVisit[],
  { workerId, businessId, zone, now }: { workerId: string; businessId: string; zone: string; now: number },
): SplitPlan {
  const isRecorded = (stay.source ?? 'auto') === 'auto' && !stay.correction_revision;
  const [from, to] = [instantOf(stay.arrived_at), instantOf(stay.departed_at)];
  if (stay.worker_id !== workerId || workerId !== businessId) return { kind: 'none' };
  if (!isRecorded || stay.estimated || stay.ignored || !(to > from)) return { kind: 'none' };
  if (now - to < SPLIT_SETTLE_MS) return { kind: 'wait' };

  const day = getIsoDateInTz(zone, stay.arrived_at);
  const group = neighbourGroup(dayJobs, stay.job_id, workerId, businessId);
  if (group.length < 2 || group[0]?.scheduled_date !== day) return { kind: 'none' };
  const isStillThatDay = getIsoDateInTz(zone, new Date(now)) <= day;
  if (isStillThatDay && group.some(({ status }) => status === 'pending')) return { kind: 'wait' };

  const byHand = group
    .filter((job) => handTimed(job, stay))
    .map((job) => ({
      from: Math.max(from, instantOf(job.started_at)),
      to: Math.min(to, instantOf(job.completed_at)),
    }))
    .filter((span) => span.to > span.from);
  const free = gapsIn({ from, to }, byHand);
  if (lengthOf(free) < LEAST_FREE_MS) return { kind: 'none' };

  const hasOwnVisit = ({ id }: DayJob) =>
    id !== stay.job_id &&
    visits.some(
      (visit) =>
        visit.job_id === id &&
        visit.id !== stay.id &&
        visit.worker_id === workerId &&
        !visit.ignored &&
        !visit.estimated,
    );
  const sharing = group
    .filter(
      (job) =>
        job.status === 'completed' &&
        !handTimed(job, stay) &&
        !(instantOf(job.completed_at) < from) &&
        !(instantOf(job.started_at) > to) &&
        !hasOwnVisit(job),
    )
    .sort((a, b) => (a.sort_order ?? 0) - (b.sort_order ?? 0) || compareTexts(a.id, b.id));
  const isAllItsOwn = !byHand.length && sharing.every(({ id }) => id === stay.job_id);
  const shares = isAllItsOwn ? [] : sharesOf(free, sharing);
  return shares.length && shares.length <= MOST_SHARES ? { kind: 'split', shares } : { kind: 'none' };
}

const sumOf = (numbers: readonly number[]): number => numbers.reduce((sum, number) => sum + number, 0);

const lengthOf = (spans: readonly Span[]): number => sumOf(spans.map(({ from, to }) => to - from));

function gapsIn({ from, to }: Span, taken: readonly Span[]): Span[] {
  const gaps: Span[] = [];
  let at = from;
  for (const span of [...taken, { from: to, to }].sort((a, b) => a.from - b.from)) {
    if (span.from > at) gaps.push({ from: at, to: span.from });
    at = Math.max(at, span.to);
  }
  return gaps;
}

/** Divides the free time among the jobs in the run's order, in proportion to the booked minutes. */
function sharesOf(free: readonly Span[], jobs: readonly DayJob[]): StayShare[] {
  const booked = jobs.map(({ duration_minutes }) => Math.max(duration_minutes ?? 0, 0));
  const known = booked.filter((minutes) => minutes > 0);
  const usual = known.length ? sumOf(known) / known.length : USUAL_MINUTES;
  const weights = booked.map((minutes) => minutes || usual);
  const totalWeight = sumOf(weights);
  const total = lengthOf(free);

  let weightSoFar = 0;
  let begun = 0;
  return jobs.flatMap(({ id }, index) => {
    weightSoFar += weights[index]!;
    const isLast = index === jobs.length - 1;
    const end = isLast ? total : Math.round((total * weightSoFar) / totalWeight / 1000) * 1000;
    const pieces = end > begun ? cut(free, begun, end) : [];
    begun = end;
    return pieces.map(({ from, to }) => ({
      job_id: id,
      arrived_at: new Date(from).toISOString(),
      departed_at: new Date(to).toISOString(),
    }));
  });
}

/** The part from `begin` to `end`. Both are milliseconds since the first span's start, not counting gaps. */
function cut(spans: readonly Span[], begin: number, end: number): Span[] {
  let before = 0;
  return spans.flatMap((span) => {
    const from = span.from + Math.max(begin - before, 0);
    const to = Math.min(span.from + end - before, span.to);
    before += span.to - span.from;
    return to > from ? { from, to } : [];
  });
}

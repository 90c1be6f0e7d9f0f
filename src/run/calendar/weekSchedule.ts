import { getBusinessDateOffset, isIsoDay, isoDayWeekday } from '@/core/businessDay';
import type { ShownJob } from '@/jobs/cachedJobs';
import { wasSkipped } from '@/jobs/status';
import { type CapacityMap, getMaxMinutesForDay } from '@/scheduling/capacity';
import { DEFAULT_DAY_START, timeStrToMinutes } from '@/scheduling/clock';
import { isDayStartTime } from '@/scheduling/locks/dayStart';
import { compareRunOrder } from '@/scheduling/runOrder';
import { calculateRunTimes, type RunTimeRow } from '@/scheduling/runTimes';
import { type HomeCrewFilter, inHomeCrewScope } from '@/scheduling/runWorkload';

/** Each day's jobs in run order. A day without jobs may be missing. */
export type DayMap<Job = ShownJob> = Readonly<Record<string, readonly Job[]>>;

/** A job of a week view. A skipped one has no times. */
export type WeekRow = ShownJob & Partial<RunTimeRow<ShownJob>>;

/** Whose jobs are shown: everyone's (null), those without a worker ("unassigned"), or a member's by user id. */
export type MemberFilter = string | null;

export const UNASSIGNED = 'unassigned';

/** The same choice as day capacities spell it. */
export const crewScopeOf = (filter: MemberFilter): HomeCrewFilter =>
  filter === UNASSIGNED ? null : (filter ?? undefined);

export const isOfMember = (job: Parameters<typeof inHomeCrewScope>[0], filter: MemberFilter): boolean =>
  inHomeCrewScope(job, crewScopeOf(filter));

/** When and where the business's day starts. */
export interface WeekProfile {
  default_start_time: string | null;
  home_lat: number | null;
  home_lng: number | null;
  tzid: string | null;
}

export function homeOf(profile: WeekProfile | null): { lat: number; lng: number } | null {
  const { home_lat: lat, home_lng: lng } = profile ?? {};
  return typeof lat === 'number' && typeof lng === 'number' ? { lat, lng } : null;
}

/** Both days included. */
export interface DayWindow {
  start: string;
  end: string;
}

export const windowAround = (day: string, radiusDays: number): DayWindow => ({
  start: getBusinessDateOffset(day, -radiusDays),
  end: getBusinessDateOffset(day, radiusDays),
});

export const isInWindow = (day: string | null, { start, end }: DayWindow): boolean =>
  !!day && day >= start && day <= end;

export function daysOf({ start, end }: DayWindow): string[] {
  const days = [];
  for (let day = start; day <= end; day = getBusinessDateOffset(day, 1)) days.push(day);
  return days;
}

const LEAST_MARGIN_DAYS = 14;

/** The middle of the window once a day is looked at: that day, if it lies within the margin of an edge. */
export function anchorFor(day: string, anchor: string, radiusDays: number, marginDays = 0): string {
  if (!isIsoDay(day)) return anchor;
  const margin = Math.min(radiusDays, Math.max(LEAST_MARGIN_DAYS, marginDays));
  const { start, end } = windowAround(anchor, radiusDays - margin);
  return day > start && day < end ? anchor : day;
}

export function groupByDay(jobs: readonly ShownJob[]): DayMap {
  const days: Record<string, ShownJob[]> = {};
  for (const job of [...jobs].sort(compareRunOrder)) {
    if (job.scheduled_date) (days[job.scheduled_date] ??= []).push(job);
  }
  return days;
}

export const mapDays = <From, To>(
  days: DayMap<From>,
  change: (jobs: readonly From[], day: string) => readonly To[],
): DayMap<To> => Object.fromEntries(Object.entries(days).map(([day, jobs]) => [day, change(jobs, day)]));

/** Times each day: every worker's jobs as a run of their own, and the unassigned ones as another. */
export const deriveWeekSchedule = (
  days: DayMap,
  profile: WeekProfile | null,
  capacity: CapacityMap,
): DayMap<WeekRow> => mapDays(days, (jobs, day) => timeDay(jobs, day, profile, capacity));

function timeDay(
  jobs: readonly ShownJob[],
  date: string,
  profile: WeekProfile | null,
  capacity: CapacityMap,
): WeekRow[] {
  const start = isDayStartTime(profile?.default_start_time) ? profile.default_start_time : DEFAULT_DAY_START;
  const closing = timeStrToMinutes(start) + getMaxMinutesForDay(capacity, isoDayWeekday(date));
  const timed = new Map(
    runsOf(jobs)
      .flatMap((run) => calculateRunTimes(run, start, null, homeOf(profile), { date, tzid: profile?.tzid }))
      .map((row) => [row.id, withOvertime(row, closing)]),
  );
  return jobs.map((job) => timed.get(job.id) ?? { ...job, diagnostics: [], overlap_warning: undefined });
}

function runsOf(jobs: readonly ShownJob[]): ShownJob[][] {
  const runs = new Map<string | null, ShownJob[]>();
  jobs.forEach((job, index) => {
    if (wasSkipped(job)) return;
    const worker = job.assigned_to ?? null;
    // The timing sorts by this number, and a job that was just dropped still has its old one.
    runs.set(worker, [...(runs.get(worker) ?? []), { ...job, sort_order: index + 1 }]);
  });
  return [...runs.values()];
}

function withOvertime(row: RunTimeRow<ShownJob>, closing: number): RunTimeRow<ShownJob> {
  if (row.end_min <= closing) return row;
  const minutes = Math.ceil(row.end_min - closing);
  return { ...row, diagnostics: [...row.diagnostics, { code: 'after_closing', jobId: row.id, minutes }] };
}

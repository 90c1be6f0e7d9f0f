import { getBusinessDateOffset, isIsoDay, isoDayWeekday, resolveBusinessTz } from '@/core/businessDay';
import type { ShownJob } from '@/jobs/cachedJobs';
import { type MinutesByWeekday, getMaxMinutesForDay } from '@/scheduling/capacity';
import { DEFAULT_DAY_START, nowIn, timeStrToMinutes } from '@/core/clock';
import { isDayStartTime } from '@/scheduling/locks/dayStart';
import { compareRunOrder } from '@/scheduling/runOrder';
import { type RunTimeRow, withoutFalseAlarms } from '@/scheduling/runTimes';
import type { PersonFilter } from '@/scheduling/runLead';
import { inHomeCrewScope } from '@/scheduling/runWorkload';
import { buildDayRun, jobsOf } from '@/scheduling/dayRun';
import { planRuns } from '@/scheduling/runBuilder';

/** Each day's jobs in run order. A day without jobs may be missing. */
export type DayMap<Job = ShownJob> = Readonly<Record<string, readonly Job[]>>;

/** A job of a week view. A skipped one has no times. */
export type WeekRow = ShownJob & Partial<RunTimeRow<ShownJob>>;

/** Whose jobs are shown: everyone's (null), the unassigned ones ("unassigned"), or a member's by user id. */
export type MemberFilter = string | null;

export const UNASSIGNED = 'unassigned';

/** Converts the filter to the one that the home screen uses. */
export const crewScopeOf = (filter: MemberFilter): PersonFilter =>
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

/** Returns `day` as the window's new middle if it is near an edge or outside. Otherwise the middle stays. */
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

/** Facts on which the times of a day's runs depend. */
export interface RunFacts {
  /** "HH:MM": when the viewer tapped "Start from now" today. */
  restart: string | null;
  /** The names of the active members, by user id. */
  team: ReadonlyMap<string, string>;
}

export const NO_FACTS: RunFacts = { restart: null, team: new Map() };

/** Works out the times of each day's jobs as the home screen does. */
export const deriveWeekSchedule = (
  days: DayMap,
  profile: WeekProfile | null,
  capacity: MinutesByWeekday,
  facts = NO_FACTS,
  member: MemberFilter = null,
): DayMap<WeekRow> => {
  const tzid = resolveBusinessTz(profile?.tzid);
  const now = nowIn(tzid);
  const today = now.toPlainDate().toString();
  const startTime = isDayStartTime(profile?.default_start_time)
    ? profile.default_start_time
    : DEFAULT_DAY_START;
  const [home, filter] = [homeOf(profile), crewScopeOf(member)];

  return mapDays(days, (jobs, date) => {
    const isToday = date === today;
    const anchorTime = isToday ? facts.restart : null;
    const runs = planRuns({
      // The timing sorts by this number, and a job that was just dropped still has its old one.
      rawJobs: jobs.map((job, index) => ({ ...job, sort_order: index + 1 })),
      currentDateStr: date,
      operatorFilter: filter,
      operatorMap: facts.team,
      startTime,
      anchorTime,
      homeCoords: home,
      effectiveTzid: tzid,
      isViewingToday: isToday,
    });
    const nowMinutes = isToday ? now.hour * 60 + now.minute : null;
    const clock = { date, tzid, startTime, anchorTime, home, nowMinutes };
    const left = jobsOf(buildDayRun(runs, { filter, names: facts.team }, clock));
    const closing = timeStrToMinutes(startTime) + getMaxMinutesForDay(capacity, isoDayWeekday(date));
    const timed = new Map(
      [...runs.allWithRunTimes, ...left].map((row) => [
        row.id,
        withoutFalseAlarms(withOvertime(row, closing)),
      ]),
    );
    return jobs.map((job) => timed.get(job.id) ?? { ...job, diagnostics: [], overlap_warning: undefined });
  });
};

function withOvertime(row: RunTimeRow<ShownJob>, closing: number): RunTimeRow<ShownJob> {
  if (row.end_min <= closing) return row;
  const minutes = Math.ceil(row.end_min - closing);
  return { ...row, diagnostics: [...row.diagnostics, { code: 'after_closing', jobId: row.id, minutes }] };
}

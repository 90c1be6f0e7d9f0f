import { daysFrom, isIsoDay } from '@/core/businessDay';
import { compareNames } from '@/core/compareTexts';
import { round2Money } from '@/core/money';
import { rateOn } from '@/crew/teamDirectory';
import { AUTOTIMER_RULES, instantOf, MINUTE_MS } from '@/timer/rules';
import type { Span } from '@/timer/visits';
import { byPair } from './byPair';
import type { ClockEntry, TimesheetDay, TimesheetJob, TimesheetMember, TimesheetSection } from './types';

const MOST_DAYS = 62;

/** Every day from the first to the last, up to 62; none when either is no day. */
export function rangeDays(first: string, last: string): string[] {
  if (!isIsoDay(first) || !isIsoDay(last)) return [];
  return daysFrom(first, MOST_DAYS).filter((day) => day <= last);
}

/** What is known of one member's day. */
interface DayRecords {
  own: TimesheetJob[];
  helped: TimesheetJob[];
  entry?: ClockEntry;
  /** Clocked on other days. */
  otherShifts: Span[];
}

/**
 * A section for each member with work or clock entries, and for each active one without any on the expected days.
 * Days after `lastDay` are never missing: they are still to come. `shifts` may reach further than the days of the report,
 * as a job is also done before or after its day.
 */
export function buildSections(
  members: readonly TimesheetMember[],
  jobs: readonly TimesheetJob[],
  entries: readonly ClockEntry[],
  expectedDays: readonly string[] = [],
  lastDay?: string,
  shifts = entries,
): TimesheetSection[] {
  const records = byPair((): DayRecords => ({ own: [], helped: [], otherShifts: [] }));
  for (const entry of entries) records.at(entry.user_id, entry.scheduled_date).entry = entry;
  for (const job of jobs) {
    const { assigned_to: lead, helper_id: helper, scheduled_date: day } = job;
    if (day && lead) records.at(lead, day).own.push(job);
    if (day && helper && helper !== lead) records.at(helper, day).helped.push(job);
  }

  for (const { user_id, scheduled_date, clock_in, clock_out } of shifts) {
    const shift = spanOf(clock_in, clock_out);
    if (!shift) continue;
    for (const [day, { otherShifts }] of records.of(user_id)) {
      if (day !== scheduled_date) otherShifts.push(shift);
    }
  }

  const countedDays = expectedDays.filter((day) => !lastDay || day <= lastDay);
  return members
    .flatMap((member) => {
      const recorded = records.of(member.user_id);
      const days = [...recorded.keys()]
        .sort()
        .flatMap((date) => dayOf(date, recorded.get(date)!, rateOn(date, member)) ?? []);
      // A day with jobs that nobody began has no row, but isn't missing either.
      const missingDates = countedDays.filter((day) => !recorded.has(day));
      return days.length || (member.is_active && missingDates.length)
        ? sectionOf(member, days, missingDates)
        : [];
    })
    .sort(
      (a, b) =>
        Number(b.role === 'admin') - Number(a.role === 'admin') || compareNames(a.displayName, b.displayName),
    );
}

export function sectionOf(
  { user_id, display_name, role, hourly_rate }: TimesheetMember,
  days: TimesheetDay[],
  missingDates: string[],
): TimesheetSection {
  const hourlyRate = days.length ? days.at(-1)!.hourlyRate : hourly_rate;
  return {
    userId: user_id,
    displayName: display_name ?? '',
    role,
    hourlyRate,
    days,
    totalPayHours: sumOf(days, (day) => day.payHours),
    totalPay: hourlyRate === null ? null : payOf(days),
    ...timeTotals(days),
    missingDates,
  };
}

/** Null when some of the hours have no rate: an amount that leaves out work isn't shown. */
export const payOf = (days: readonly TimesheetDay[]): number | null =>
  days.some(({ payHours, pay }) => payHours && pay === null) ? null : sumOf(days, ({ pay }) => pay);

export const timeTotals = (days: readonly TimesheetDay[]) => ({
  totalOnSiteOwn: sumOf(days, (day) => day.onSiteMinutes),
  totalOnSiteAll: sumOf(days, (day) => day.onSiteMinutes + day.helperMinutes),
  totalBooked: sumOf(days, (day) => day.bookedMinutes),
});

export const sumOf = <Item>(items: readonly Item[], figure: (item: Item) => number | null): number =>
  items.reduce((sum, item) => sum + (figure(item) ?? 0), 0);

/** Null for times that are missing, can't be read or don't lie in this order. */
function spanOf(from: string | null, to: string | null): Span | null {
  const [start, end] = [instantOf(from), instantOf(to)];
  return end > start ? { start, end } : null;
}

/** Null also when a stay is too long to be true, as of a timer that was left running before the job was moved. */
export function plausibleSpan(from: string | null, to: string | null): Span | null {
  const span = spanOf(from, to);
  return span && span.end - span.start <= AUTOTIMER_RULES.maxRealVisitMs ? span : null;
}

type TimedJob = Pick<TimesheetJob, 'started_at' | 'completed_at'>;

const spansOf = (jobs: readonly TimedJob[]): Span[] =>
  jobs.flatMap(({ started_at, completed_at }) => plausibleSpan(started_at, completed_at) ?? []);

const wholeMinutes = ({ start, end }: Span): number => Math.floor((end - start) / MINUTE_MS);

/** Null when nothing was recorded that day. */
function dayOf(
  date: string,
  { own, helped, entry, otherShifts }: DayRecords,
  rate: number | null,
): TimesheetDay | null {
  const [ownSpans, helpedSpans] = [spansOf(own), spansOf(helped)];
  const minutesIn = (spans: Span[]) =>
    sumOf(spans, ({ start, end }) => Math.round((end - start) / MINUTE_MS));
  const [onSiteMinutes, helperMinutes] = [minutesIn(ownSpans), minutesIn(helpedSpans)];
  const completed = own.filter(({ status }) => status === 'completed');
  if (!entry && !onSiteMinutes && !helperMinutes && !completed.length) return null;

  const jobs = [...own, ...helped];
  const unpaid = jobs.filter(({ started_at }) => {
    const began = instantOf(started_at);
    return !otherShifts.some(({ start, end }) => began >= start && began < end);
  });
  const shift = shiftOf(entry, unpaid);
  const ownPay = paidHoursOf(shift, minutesIn(spansOf(unpaid)));
  const isPaidElsewhere = ownPay.payHours === null && unpaid.length < jobs.length;
  const pay = isPaidElsewhere ? { payHours: 0, paySource: 'shift' as const } : ownPay;
  return {
    date,
    entryId: entry?.id ?? null,
    entryAuto: entry?.source === 'auto',
    entryAutoOut: entry?.auto_clock_out === true,
    ...shift,
    onSiteMinutes,
    helperMinutes,
    helpedJobs: helpedSpans.length,
    bookedMinutes: sumOf(completed, (job) => job.duration_minutes),
    jobsCompleted: completed.length,
    ...pay,
    hourlyRate: rate,
    pay: payOfDay(pay.payHours, rate),
  };
}

type Shift = Pick<TimesheetDay, 'shiftStart' | 'shiftEnd' | 'shiftDerived' | 'shiftMinutes'>;

/** As clocked. What the clock doesn't know is taken from the times of the jobs. */
function shiftOf(entry: ClockEntry | undefined, jobs: readonly TimedJob[]): Shift {
  const clockIn = entry?.clock_in ?? null;
  if (entry?.clock_out) {
    const span = spanOf(clockIn, entry.clock_out);
    const shiftMinutes = span && wholeMinutes(span);
    return { shiftStart: clockIn, shiftEnd: entry.clock_out, shiftDerived: false, shiftMinutes };
  }
  const span = entry ? shiftSince(instantOf(clockIn), jobs) : shiftOfJobs(jobs);
  if (!span) return { shiftStart: clockIn, shiftEnd: null, shiftDerived: false, shiftMinutes: null };
  return {
    shiftStart: clockIn ?? new Date(span.start).toISOString(),
    shiftEnd: new Date(span.end).toISOString(),
    shiftDerived: true,
    shiftMinutes: wholeMinutes(span),
  };
}

// A job of the day may have been done on the day before or after. Nobody worked through the night between.
const LONGEST_SHIFT_MS = AUTOTIMER_RULES.maxRealVisitMs;

/** Who forgot to clock off worked until the last job that they began in that shift. */
function shiftSince(start: number, jobs: readonly TimedJob[]): Span | null {
  const spans = spansOf(jobs).filter((span) => span.start - start <= LONGEST_SHIFT_MS);
  const end = Math.max(...spans.map((span) => span.end));
  return end > start ? { start, end } : null;
}

/** From the first start to the last end; null when these are not of one day. */
export function shiftOfJobs(jobs: readonly TimedJob[]): Span | null {
  const spans = spansOf(jobs);
  const start = Math.min(...spans.map((span) => span.start));
  const end = Math.max(...spans.map((span) => span.end));
  return end - start <= LONGEST_SHIFT_MS && end > start ? { start, end } : null;
}

/** What is left is the owner's pay, so they have no rate. */
export const isOnPayroll = ({ role }: Pick<TimesheetMember, 'role'>): boolean => role !== 'admin';

/** Each day is paid in whole cents, so that the days on a screen or in a file add up to its total. */
export const payOfDay = (hours: number | null, rate: number | null): number | null =>
  hours === null || rate === null ? null : round2Money(hours * rate);

function paidHoursOf(
  { shiftMinutes, shiftDerived }: Shift,
  jobMinutes: number,
): Pick<TimesheetDay, 'payHours' | 'paySource'> {
  if (shiftMinutes) return { payHours: shiftMinutes / 60, paySource: shiftDerived ? 'job_times' : 'shift' };
  if (jobMinutes) return { payHours: jobMinutes / 60, paySource: 'on_site' };
  return { payHours: null, paySource: null };
}

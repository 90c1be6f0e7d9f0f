import { minutesOrUsual } from '../../supabase/functions/_shared/minutesOrUsual';
import { getBusinessToday, resolveBusinessTz } from '@/core/businessDay';
import { type AcceptedBreak, breakMatchesSpan } from '@/timer/breaks';
import { runningTimerNeedsCheck } from '@/jobs/job';
import { sameInstant } from '@/jobs/times/timerRules';
import { isFilingStamp, isGuessed, isHistoryTime, type JobTimeVisit } from '@/jobs/times/recordedVisits';
import { createPairMap } from '../../supabase/functions/_shared/hours/createPairMap';
import {
  isOnPayroll,
  plausibleSpan,
  rateOn,
  sectionOf,
  sumOf,
  timeTotals,
} from '../../supabase/functions/_shared/hours/sections';
import { type Span, unionMinutes } from '../../supabase/functions/_shared/hours/spans';
import type {
  TimesheetDay,
  TimesheetJob,
  TimesheetMember,
  TimesheetSection,
} from '../../supabase/functions/_shared/hours/types';
import type { ReportDay, ReportSection } from './types';

interface DayWork {
  own: Span[];
  /** Time at jobs that others lead. */
  help: Span[];
  ownBreakMinutes: number;
  helpBreakMinutes: number;
  helpedJobs: number;
  bookedMinutes: number;
  bookedTimedMinutes: number;
  jobsCompleted: number;
  /** See `isEndForgotten`. */
  hasForgottenEnd: boolean;
}

const noWork = (): DayWork => ({
  own: [],
  help: [],
  ownBreakMinutes: 0,
  helpBreakMinutes: 0,
  helpedJobs: 0,
  bookedMinutes: 0,
  bookedTimedMinutes: 0,
  jobsCompleted: 0,
  hasForgottenEnd: false,
});

/**
 * Adds the time on site and the working time, which leaves out accepted breaks. Overlapping time counts once. Pay
 * stays as it is.
 */
export function withTimesheetReportStats(
  sections: readonly TimesheetSection[],
  jobs: readonly TimesheetJob[],
  visits: readonly JobTimeVisit[],
  businessId: string,
  members: readonly TimesheetMember[] = [],
  breaks: readonly AcceptedBreak[] = [],
): ReportSection[] {
  const all = [...sections, ...furtherSections(sections, jobs, visits, businessId, members)];
  const memberIds = new Set(all.map(({ userId }) => userId));
  const staysByJob = groupStays(visits, memberIds);
  const breakFor = breakFinder(breaks);
  const work = createPairMap(noWork);
  const zone = resolveBusinessTz();
  const toldLate = visits.filter(({ inferred_arrival }) => inferred_arrival);

  for (const job of jobs) {
    const day = job.scheduled_date;
    const lead = job.assigned_to ?? businessId; // the owner's id is the business's
    if (!day) continue;
    if (job.status === 'completed' && memberIds.has(lead)) {
      const ofLead = work.at(lead, day);
      ofLead.jobsCompleted += 1;
      ofLead.bookedMinutes += minutesOrUsual(job.duration_minutes);
    }

    const stays = (staysByJob.get(job.id) ?? []).filter(
      ({ visit }) => !isHistoryTime(visit.arrived_at, day, zone),
    );
    const timer = plausibleSpan(job.started_at, job.completed_at);
    // A helper has worked that day, even if nobody timed the job.
    const hasHelped = timer || (job.status === 'completed' && job.helper_id !== lead);
    const present = [timer && lead, hasHelped && job.helper_id].filter((id) => id && memberIds.has(id));
    for (const worker of new Set([...stays.map(({ visit }) => visit.worker_id), ...present] as string[])) {
      // If the job has a timer, the lead's times come from it, not from recorded visits.
      const visited = timer && worker === lead ? [] : stays.filter(({ visit }) => visit.worker_id === worker);
      const spans = visited.length ? visited.map(({ span }) => span) : timer ? [timer] : [];
      const ofTimer = timer && breakFor(job.id, worker, job.started_at, job.completed_at);
      const ofVisits = sumOf(visited, ({ visit }) =>
        breakFor(visit.id, worker, visit.arrived_at, visit.departed_at),
      );
      const breakMinutes = (ofTimer ?? ofVisits) && Math.min(ofTimer ?? ofVisits, unionMinutes(spans));

      const ofWorker = work.at(worker, day);
      ofWorker.hasForgottenEnd ||= isEndForgotten(job, day, zone);
      if (worker === lead) {
        ofWorker.own.push(...spans);
        ofWorker.ownBreakMinutes += breakMinutes;
        if (job.status === 'completed') ofWorker.bookedTimedMinutes += minutesOrUsual(job.duration_minutes);
      } else {
        ofWorker.help.push(...spans);
        ofWorker.helpBreakMinutes += breakMinutes;
        ofWorker.helpedJobs += 1;
      }
    }
  }
  return all.map((section) => {
    const member = members.find(({ user_id }) => user_id === section.userId);
    const arrivals = toldLate.filter(({ worker_id }) => worker_id === section.userId);
    return withWork(section, work.of(section.userId), arrivals, member);
  });
}

/**
 * Whether a job was marked done on a later day, and its timer ran for so long that its end was probably forgotten. Former
 * stays don't count, as the job may have gone on the next day.
 */
const isEndForgotten = (
  { status, started_at, completed_at, duration_minutes }: TimesheetJob,
  day: string,
  zone: string,
): boolean =>
  status === 'completed' &&
  runningTimerNeedsCheck(started_at, duration_minutes, Date.parse(completed_at ?? '')) &&
  isFilingStamp(completed_at, day, zone);

/** Empty sections for members who did something, but have no section yet. */
function furtherSections(
  sections: readonly TimesheetSection[],
  jobs: readonly TimesheetJob[],
  visits: readonly JobTimeVisit[],
  businessId: string,
  members: readonly TimesheetMember[],
): TimesheetSection[] {
  const known = new Set(sections.map(({ userId }) => userId));
  const active = new Set<string | null>();
  for (const { worker_id } of visits) active.add(worker_id);
  for (const { status, assigned_to, helper_id } of jobs) {
    if (status === 'completed') active.add(assigned_to ?? businessId).add(helper_id);
  }
  return members
    .filter(({ user_id }) => active.has(user_id) && !known.has(user_id))
    .map((member) => sectionOf(member, [], []));
}

type Stamp = string | null;

interface Stay {
  visit: JobTimeVisit;
  span: Span;
}

/**
 * The members' visits by job id, without those that are ignored, guessed or implausible. Former stays are left out too,
 * as `jobs` has them on the day when they were.
 */
function groupStays(
  visits: readonly JobTimeVisit[],
  memberIds: ReadonlySet<string>,
): ReadonlyMap<string, Stay[]> {
  const stays = new Map<string, Stay[]>();
  for (const visit of visits) {
    const span = plausibleSpan(visit.arrived_at, visit.departed_at);
    if (!span || visit.ignored || visit.is_former || isGuessed(visit)) continue;
    if (!memberIds.has(visit.worker_id)) continue;
    const known = stays.get(visit.job_id);
    if (known) known.push({ visit, span });
    else stays.set(visit.job_id, [{ visit, span }]);
  }
  return stays;
}

/** Returns a function that finds the break accepted for exactly these times, or null. */
function breakFinder(breaks: readonly AcceptedBreak[]) {
  const byTarget = new Map<string, AcceptedBreak[]>();
  for (const accepted of breaks) {
    byTarget.set(accepted.target_id, [...(byTarget.get(accepted.target_id) ?? []), accepted]);
  }
  return (targetId: string, workerId: string, from: Stamp, to: Stamp): number | null =>
    byTarget
      .get(targetId)
      ?.find((accepted) => accepted.worker_id === workerId && breakMatchesSpan(accepted, from, to))
      ?.break_minutes ?? null;
}

const EMPTY_DAY = {
  entryId: null,
  entryAuto: false,
  entryAutoOut: false,
  shiftStart: null,
  shiftEnd: null,
  shiftDerived: false,
  shiftMinutes: null,
  payHours: null,
  paySource: null,
  pay: null,
};

function withWork(
  section: TimesheetSection,
  workByDay: ReadonlyMap<string, DayWork>,
  toldLate: readonly JobTimeVisit[],
  member?: TimesheetMember,
): ReportSection {
  const rows = new Map<string, TimesheetDay>(section.days.map((day) => [day.date, day]));
  const days = [...new Set([...rows.keys(), ...workByDay.keys()])]
    .sort()
    .map((date) => ({
      ...EMPTY_DAY,
      hourlyRate: member ? rateOn(date, member) : section.hourlyRate,
      ...rows.get(date),
      ...figuresOf(workByDay.get(date)),
      date,
    }))
    .map((day): ReportDay => {
      const isLeftOpen = day.entryId !== null && !day.shiftEnd && day.date < getBusinessToday();
      // The last job was marked done on a later day, so nobody said when it ended. Members who never clock on are paid
      // by job times all the same, unless a job's end was probably forgotten.
      const isDoubtful = isOnPayroll(section) && (day.entryId !== null || day.hasForgottenEnd);
      const hasGuessedEnd =
        isDoubtful && day.shiftDerived && isFilingStamp(day.shiftEnd, day.date, resolveBusinessTz());
      const hasWork = isLeftOpen || day.onSiteMinutes > 0 || day.helpedJobs > 0 || day.jobsCompleted > 0;
      return {
        ...day,
        pay: hasGuessedEnd ? null : day.pay,
        mayBeginEarlier:
          day.entryAuto && toldLate.some(({ arrived_at }) => sameInstant(arrived_at, day.shiftStart)),
        reportNeedsPayReview: hasWork && (day.payHours === null || hasGuessedEnd),
      };
    });
  return {
    ...section,
    days,
    ...timeTotals(days),
    totalBookedTimed: sumOf(days, (day) => day.bookedTimedMinutes),
    totalWorkingMinutes: sumOf(days, (day) => day.workingMinutes),
    totalWorkingHelperMinutes: sumOf(days, (day) => day.workingHelperMinutes),
    reportNeedsPayReview: days.some((day) => day.reportNeedsPayReview),
    missingDates: section.missingDates.filter((date) => !days.some((day) => day.date === date)),
  };
}

function figuresOf({ own, help, ownBreakMinutes, helpBreakMinutes, ...counts } = noWork()) {
  const onSiteMinutes = unionMinutes(own);
  // Help during the member's own work isn't counted twice.
  const helperMinutes = Math.max(unionMinutes([...own, ...help]) - onSiteMinutes, 0);
  return {
    ...counts,
    onSiteMinutes,
    helperMinutes,
    workingMinutes: Math.max(onSiteMinutes - ownBreakMinutes, 0),
    workingHelperMinutes: Math.max(helperMinutes - helpBreakMinutes, 0),
  };
}

/** Only the figures of the range on show may be exported. */
export const canExportTimesheet = (
  currentKey: string,
  loadedKey: string | null,
  loading: boolean,
  failed: boolean,
  sections: number,
): boolean => loadedKey === currentKey && !loading && !failed && sections > 0;

/** Whether a load still counts: no later one has begun, and its range is on show. */
export const isCurrentTimesheetRequest = (
  number: number,
  latest: number,
  key: string,
  currentKey: string,
): boolean => number === latest && key === currentKey;

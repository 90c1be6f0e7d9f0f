/*
 * Checks how `withTimesheetReportStats` turns jobs, visits, accepted breaks and clock entries into
 * the days, totals and review flag of each member. Small builders make the records,
 * `buildSections` makes the sections from them, and the function under test adds its figures. The
 * large table looks at time on site without any clock entries. The tests further down add hourly
 * rates or shifts, to see what is paid and what the owner must check first.
 */
import { expect, test } from 'vitest';
import { getBusinessToday } from '@/core/businessDay';
import { setCachedTzid } from '@/core/identity';
import { aJob, aMember } from '../../tests/support/records.ts';
import { aVisit } from '../../tests/support/timeVisits.ts';
import type { AcceptedBreak } from '@/timer/breaks';
import { buildSections } from '../../supabase/functions/_shared/hours/sections';
import { withTimesheetReportStats } from './report';
import type { ReportDay } from './types';
import { bookedWords } from './words';

/**
 * Long past, so a shift left open on this day counts as over when compared with
 * `getBusinessToday`.
 */
const MONDAY = '2025-01-06';
const at = (time: string) => `${MONDAY}T${time}:00.000Z`;
/**
 * `sam` is the owner: the reports below pass the same id as the business's, which is also the lead
 * of a job assigned to nobody.
 */
const members = ['sam', 'tom', 'ana'].map((user_id) =>
  aMember({ user_id, display_name: user_id, role: user_id === 'sam' ? 'admin' : 'operator' }),
);

/** "08:00-10:00" */
type Times = string;
/**
 * Without times both ends are null, as for a job that nobody timed. The cast hides this from the
 * types.
 */
const ends = (times?: Times) => (times ? times.split('-').map(at) : [null, null]) as [string, string];

/**
 * A completed job led by `tom`, unless `fields` says otherwise. They are spread last, so they can
 * replace any default, even the times.
 */
const job = (id: string, times?: Times, fields: Parameters<typeof aJob>[0] = {}) => {
  const [started_at, completed_at] = ends(times);
  return aJob({ id, assigned_to: 'tom', status: 'completed', started_at, completed_at, ...fields });
};
/**
 * The id is made of worker, job and times, so two equal stays need ids of their own in `fields`,
 * or a break for one would match both.
 */
const stay = (worker_id: string, job_id: string, times: Times, fields: Parameters<typeof aVisit>[0] = {}) => {
  const [arrived_at, departed_at] = ends(times);
  return aVisit({
    id: `${worker_id} ${job_id} ${times}`,
    worker_id,
    job_id,
    arrived_at,
    departed_at,
    ...fields,
  });
};
/**
 * A break belongs to a visit if one is named, otherwise to the job's timer. `breakFinder` looks it
 * up by `target_id` and then compares the worker and the times, so these must agree with the job
 * or stay of the case.
 */
const pause = (
  worker_id: string,
  target: { job: string; visit?: string },
  times: Times,
  break_minutes: number,
): AcceptedBreak => {
  const [start_at, end_at] = ends(times);
  return {
    target_kind: target.visit ? 'visit' : 'job_timer',
    target_id: target.visit ?? target.job,
    business_id: 'sam',
    request_id: 'request',
    job_id: target.job,
    worker_id,
    start_at,
    end_at,
    break_minutes,
    revision: 0,
  };
};

/**
 * Passes no clock entries, so whatever the cases see on site comes from job timers and visits.
 */
function report(
  jobs: ReturnType<typeof job>[],
  visits: ReturnType<typeof stay>[] = [],
  breaks: AcceptedBreak[] = [],
) {
  const sections = buildSections(members, jobs, []);
  return withTimesheetReportStats(sections, jobs, visits, 'sam', members, breaks);
}

/**
 * `who` is the member whose day is checked, `tom` if left out. `day` names just the figures that
 * matter to the case.
 */
interface Case {
  who?: string;
  jobs: ReturnType<typeof job>[];
  visits?: ReturnType<typeof stay>[];
  breaks?: AcceptedBreak[];
  day: Partial<ReportDay>;
}

// Some of the sums: the first case has 07:00-09:30 on site, 150 minutes, and books 3 × 45 = 135.
// The helper's own job takes 60 minutes, and together with the other job the day spans
// 08:00-10:30, so 150 - 60 = 90 are help. The break accepted until 11:30 doesn't fit a job that
// ended at 11:00, which leaves 120 - 15 = 105 working minutes. Two visit breaks of 40 would take
// 80, but are capped at the 60 minutes of their job: 120 - 60 = 60.
test.each<[string, Case]>([
  [
    'overlapping jobs count once on site',
    {
      jobs: [job('a', '07:00-09:00'), job('b', '07:30-08:00'), job('c', '09:00-09:30')],
      day: { onSiteMinutes: 150, bookedMinutes: 135, jobsCompleted: 3 },
    },
  ],
  [
    'a job that nobody timed is booked work, but has saved no time',
    {
      jobs: [job('a', '07:00-07:50'), job('b'), job('c')],
      visits: [stay('tom', 'b', '08:00-08:50')],
      day: { onSiteMinutes: 100, bookedMinutes: 135, bookedTimedMinutes: 90, jobsCompleted: 3 },
    },
  ],
  [
    'the lead’s own timer outranks what their phone has noticed',
    {
      jobs: [job('a', '08:00-09:00')],
      visits: [stay('tom', 'a', '08:00-11:00')],
      day: { onSiteMinutes: 60 },
    },
  ],
  [
    'a timer that ran for more than 12 hours is not believed, the visit is',
    {
      jobs: [job('a', '07:00-19:01')],
      visits: [stay('tom', 'a', '08:00-09:00')],
      day: { onSiteMinutes: 60 },
    },
  ],
  ['12 hours are', { jobs: [job('a', '07:00-19:00')], day: { onSiteMinutes: 720 } }],
  [
    'visits that were left out, or whose end was guessed, don’t count',
    {
      jobs: [job('a')],
      visits: [
        stay('tom', 'a', '08:00-09:00', { ignored: true }),
        stay('tom', 'a', '10:00-11:00', { inferred_exit: true }),
        stay('tom', 'elsewhere', '12:00-13:00'),
      ],
      day: { onSiteMinutes: 0, jobsCompleted: 1, reportNeedsPayReview: true },
    },
  ],
  [
    'nor does what was worked there before the job was moved to this day, or given to somebody else',
    {
      who: 'ana',
      jobs: [job('a'), job('b'), job('c', '08:00-09:00', { assigned_to: 'ana' })],
      visits: [
        stay('ana', 'a', '08:00-09:00', {
          arrived_at: '2025-01-05T08:00Z',
          departed_at: '2025-01-05T09:00Z',
        }),
        stay('ana', 'b', '08:00-09:00', { is_former: true }),
      ],
      day: { onSiteMinutes: 60, helpedJobs: 0 },
    },
  ],
  [
    'a helper without visits was there as long as the job’s timer, except during work of their own',
    {
      who: 'ana',
      jobs: [job('a', '08:00-10:00', { helper_id: 'ana' }), job('b', '09:30-10:30', { assigned_to: 'ana' })],
      day: { onSiteMinutes: 60, helperMinutes: 90, helpedJobs: 1, bookedMinutes: 45 },
    },
  ],
  [
    'who helped where nobody timed the job has a day too, on which the owner can enter their shift',
    {
      who: 'ana',
      jobs: [job('a', undefined, { helper_id: 'ana' })],
      day: { helperMinutes: 0, helpedJobs: 1, payHours: null, reportNeedsPayReview: true },
    },
  ],
  [
    'whoever else was on site has helped, though nothing says what to pay',
    {
      who: 'ana',
      jobs: [job('a', '08:00-10:00')],
      visits: [stay('ana', 'a', '08:00-08:30')],
      day: { helperMinutes: 30, helpedJobs: 1, payHours: null, reportNeedsPayReview: true },
    },
  ],
  [
    'a job without a lead is the owner’s',
    {
      who: 'sam',
      jobs: [job('a', '08:00-09:00', { assigned_to: null })],
      day: { onSiteMinutes: 60, jobsCompleted: 1 },
    },
  ],
  [
    'a break counts for exactly the times for which it was accepted',
    {
      jobs: [job('a', '08:00-09:00'), job('b', '10:00-11:00')],
      breaks: [pause('tom', { job: 'a' }, '08:00-09:00', 15), pause('tom', { job: 'b' }, '10:00-11:30', 15)],
      day: { onSiteMinutes: 120, workingMinutes: 105 },
    },
  ],
  [
    'breaks of visits take off no more than the time on that job',
    {
      jobs: [job('a'), job('b')],
      visits: [
        stay('tom', 'a', '08:00-09:00', { id: 'v1' }),
        stay('tom', 'a', '08:00-09:00', { id: 'v2' }),
        stay('tom', 'b', '10:00-11:00'),
      ],
      breaks: ['v1', 'v2'].map((visit) => pause('tom', { job: 'a', visit }, '08:00-09:00', 40)),
      day: { onSiteMinutes: 120, workingMinutes: 60 },
    },
  ],
])('%s', (_case, { who = 'tom', jobs, visits, breaks, day }) => {
  const section = report(jobs, visits, breaks).find(({ userId }) => userId === who);
  // The array has one element, so a second day in the section would fail the case too.
  expect(section?.days).toEqual([expect.objectContaining({ date: MONDAY, ...day })]);
});

// In the second case both jobs are booked at 45 minutes, 1h 30m in all, but just the first has
// times. Its 50 minutes are compared with its own 45, hence 5m over; held against all 90 they
// would look like time saved.
test.each([
  ['no job was timed', [job('a'), job('b')], 'Booked 1h 30m'],
  ['one was', [job('a', '07:00-07:50'), job('b')], '1h 30m booked · 50m on-site (5m over on timed jobs)'],
])('booked work is compared with the time on site only where that is known: %s', (_case, jobs, words) => {
  expect(report(jobs).map(bookedWords)).toContain(words);
});

// `tom` has a shift on Tuesday and on Monday merely helped at `ana`'s job. That visit gives Monday
// a row, so it leaves `missingDates`, and its 30 minutes count as help, not as his own time. Pay
// still comes from the shift alone, 8 hours × 30 = 240, and Monday asks for a review because it
// has work but no paid hours.
test('new rows end missing days and count in the totals, and pay stays as it was', () => {
  const expected = [MONDAY, '2025-01-07'];
  const shift = { id: 'entry', source: 'manual' as const, auto_clock_out: false };
  const [clock_in, clock_out] = ends('07:00-15:00');
  const entry = { ...shift, user_id: 'tom', scheduled_date: '2025-01-07', clock_in, clock_out };
  const paid = members.map((member) => ({ ...member, hourly_rate: 30 }));
  const jobs = [job('a', undefined, { assigned_to: 'ana' })];
  const sections = buildSections(paid, jobs, [entry], expected);
  const visits = [stay('tom', 'a', '08:00-08:30')];
  const tom = withTimesheetReportStats(sections, jobs, visits, 'sam', paid).find(
    ({ userId }) => userId === 'tom',
  );
  expect(tom).toMatchObject({
    missingDates: [],
    totalPay: 240,
    totalPayHours: 8,
    totalOnSiteOwn: 0,
    totalOnSiteAll: 30,
    totalWorkingHelperMinutes: 30,
    reportNeedsPayReview: true,
    days: [{ date: MONDAY }, { date: '2025-01-07', payHours: 8, onSiteMinutes: 0 }],
  });
});

test('a shift without a clock-out must be checked before its week is paid, once its day is over', () => {
  const needsReview = (scheduled_date: string) => {
    const [clock_in] = ends('07:00-15:00');
    const entry = {
      id: 'entry',
      source: 'manual' as const,
      auto_clock_out: false,
      clock_in,
      clock_out: null,
    };
    // There are no jobs or visits, so the open shift is the one thing that can ask for a review.
    const sections = buildSections(members, [], [{ ...entry, user_id: 'tom', scheduled_date }], []);
    return withTimesheetReportStats(sections, [], [], 'sam', members).some(
      ({ reportNeedsPayReview }) => reportNeedsPayReview,
    );
  };
  expect(needsReview(MONDAY)).toBe(true);
  // A shift of today may still be running, so its lack of an end proves nothing yet.
  expect(needsReview(getBusinessToday())).toBe(false);
});

// The job's end at 17:00 stands for one marked done on a later day, which `isFilingStamp`
// recognises. With an open clock entry that alone puts the pay in doubt. Without an entry the
// timer must also have run suspiciously long: nine hours are fine for a job planned at 480
// minutes, but not for one planned at 45 or without a plan. Paid cases give 8 × 30 = 240 until
// 16:00 and 9 × 30 = 270 until 17:00.
test.each([
  ['a shift that ends with a job marked done on a later day must be checked', true, '17:00', 480, null],
  ['a shift that ends with a timed job is paid', true, '16:00', 480, 240],
  ['who never clocks on is paid by job times, also until 17:00', false, '17:00', 480, 270],
  ['… but not if a short job was left running until the next day', false, '17:00', 45, null],
  ['… or a job without a planned length', false, '17:00', null, null],
])('%s', (_case, isClocked, end, duration_minutes, pay) => {
  // In January London's time equals UTC, so the stamps made by `at` show the same hour in the
  // business's zone. In another zone 17:00 UTC would not be 17:00 there.
  setCachedTzid('Europe/London');
  const paid = members.map((member) => ({ ...member, hourly_rate: 30 }));
  const jobs = [job('a', `08:00-${end}`, { duration_minutes })];
  // The entry has no clock-out, so the end of the shift is derived from the job.
  const clock = { scheduled_date: MONDAY, clock_in: at('08:00'), clock_out: null };
  const entry = { ...clock, id: 'entry', user_id: 'tom', source: 'crew' as const, auto_clock_out: false };
  const sections = buildSections(paid, jobs, isClocked ? [entry] : []);
  expect(withTimesheetReportStats(sections, jobs, [], 'sam', paid)).toMatchObject([
    { userId: 'tom', reportNeedsPayReview: pay === null, days: [{ pay }] },
  ]);
});

// The same open shift until 17:00 would need a review for `tom`. Owners are not on the payroll, so
// the derived end is accepted and all 9 hours count.
test('owners aren’t asked when their own shift ended, as nobody pays them by the hour', () => {
  setCachedTzid('Europe/London');
  const jobs = [job('a', '08:00-17:00', { assigned_to: 'sam' })];
  const clock = { scheduled_date: MONDAY, clock_in: at('08:00'), clock_out: null };
  const entry = { ...clock, id: 'entry', user_id: 'sam', source: 'auto' as const, auto_clock_out: false };
  const sections = buildSections(members, jobs, [entry]);
  expect(withTimesheetReportStats(sections, jobs, [], 'sam', members)).toMatchObject([
    { userId: 'sam', reportNeedsPayReview: false, totalPayHours: 9 },
  ]);
});

test('who never clocks on is paid until 17:00 though an earlier job overran, or the last one went on the next day', () => {
  setCachedTzid('Europe/London');
  const paid = members.map((member) => ({ ...member, hourly_rate: 30 }));
  // It ran far beyond its 45 minutes, but ended at noon, so its end was really recorded and raises
  // no doubt.
  const overrun = job('a', '08:00-12:00', { duration_minutes: 45 });
  // It ends at 17:00 and has no planned length, yet it isn't completed, and only completed jobs
  // can have a forgotten end.
  const formerStay = job('b', '13:00-17:00', { duration_minutes: null, status: 'pending' });
  const jobs = [overrun, formerStay];
  const [tom] = withTimesheetReportStats(buildSections(paid, jobs, []), jobs, [], 'sam', paid);
  // Pay runs from the first start to the last end, including the hour between the jobs: 9 × 30 =
  // 270.
  expect(tom).toMatchObject({ reportNeedsPayReview: false, days: [{ pay: 270 }] });
});

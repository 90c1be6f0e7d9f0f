import { expect, test } from 'vitest';
import { aJob, aMember } from '../../../../tests/support/records.ts';
import { daysAfter } from '../businessDay.ts';
import { buildSections } from './sections.ts';
import type { ClockEntry, TimesheetDay } from './types.ts';

const MONDAY = '2025-01-06';
const at = (time: string, day = MONDAY) => `${day}T${time}:00.000Z`;
const tom = aMember({ user_id: 'tom', display_name: 'Tom', hourly_rate: 30 });

type Times = [from: string, to: string];
const jobOf = (times?: Times, fields: Parameters<typeof aJob>[0] = {}) =>
  aJob({
    assigned_to: 'tom',
    status: times ? 'completed' : 'pending',
    started_at: times ? at(times[0]) : null,
    completed_at: times ? at(times[1]) : null,
    ...fields,
  });
const clocked = (from: string, to: string | null, fields: Partial<ClockEntry> = {}): ClockEntry => ({
  id: 'entry',
  user_id: 'tom',
  scheduled_date: MONDAY,
  clock_in: at(from),
  clock_out: to && at(to),
  source: 'crew',
  auto_clock_out: false,
  ...fields,
});

interface Case {
  clock?: ClockEntry;
  otherClock?: ClockEntry;
  jobs?: ReturnType<typeof aJob>[];
  day: Partial<TimesheetDay> | undefined;
}

/** Monday's job, done on Tuesday. */
const leftOver = jobOf(['08:00', '09:00'], {
  started_at: at('08:00', '2025-01-07'),
  completed_at: at('09:00', '2025-01-07'),
});

test.each<[string, Case]>([
  [
    'the clock is paid, not the time on site',
    {
      clock: clocked('07:00', '15:00'),
      jobs: [jobOf(['08:00', '09:00'])],
      day: { payHours: 8, paySource: 'shift', pay: 240, onSiteMinutes: 60, bookedMinutes: 45 },
    },
  ],
  [
    'who forgot to clock off worked until the last job ended',
    {
      clock: clocked('07:00', null),
      jobs: [jobOf(['08:00', '10:30'])],
      day: { shiftEnd: at('10:30'), shiftDerived: true, payHours: 3.5, paySource: 'job_times' },
    },
  ],
  [
    'no job ended after they clocked on: their time on site is paid, and the end stays open',
    {
      clock: clocked('11:00', null),
      jobs: [jobOf(['08:00', '10:30'])],
      day: { shiftEnd: null, shiftDerived: false, payHours: 2.5, paySource: 'on_site' },
    },
  ],
  [
    'clocked off before clocking on',
    {
      clock: clocked('15:00', '07:00'),
      jobs: [jobOf(['08:00', '09:00'])],
      day: { shiftEnd: at('07:00'), shiftMinutes: null, payHours: 1, paySource: 'on_site' },
    },
  ],
  [
    'a shift of seconds is no shift',
    {
      clock: clocked('07:00', '07:00', { clock_out: `${MONDAY}T07:00:59.000Z` }),
      day: { shiftMinutes: 0, payHours: null, paySource: null, pay: null },
    },
  ],
  [
    'without the clock, from the first start to the last end, also of jobs they helped on',
    {
      jobs: [
        jobOf(['08:00', '09:00']),
        jobOf(['12:00', '12:30'], { assigned_to: 'sam', helper_id: 'tom' }),
        jobOf(['10:00', '09:59']),
      ],
      day: {
        shiftStart: at('08:00'),
        shiftEnd: at('12:30'),
        payHours: 4.5,
        onSiteMinutes: 60,
        helperMinutes: 30,
        helpedJobs: 1,
        jobsCompleted: 2,
      },
    },
  ],
  [
    'who is named as their own helper worked once',
    {
      jobs: [jobOf(['08:00', '09:00'], { helper_id: 'tom' })],
      day: { onSiteMinutes: 60, helperMinutes: 0 },
    },
  ],
  [
    'a timer that ran on from Friday, before the job was moved, is no time',
    {
      jobs: [jobOf(['08:00', '09:00']), jobOf(['15:00', '10:00'], { started_at: at('15:00', '2025-01-03') })],
      day: { onSiteMinutes: 60, payHours: 1, jobsCompleted: 2 },
    },
  ],
  [
    'the night after a job that was done ahead isn’t paid',
    {
      jobs: [
        jobOf(['08:00', '15:00']),
        jobOf(['15:00', '16:00'], {
          started_at: at('15:00', '2025-01-05'),
          completed_at: at('16:00', '2025-01-05'),
        }),
      ],
      day: { payHours: 8, paySource: 'job_times', shiftMinutes: 420 },
    },
  ],
  [
    'who forgot to clock off didn’t work until a job that was left over was done the next day, but on that job too',
    {
      clock: clocked('07:00', null),
      jobs: [jobOf(['08:00', '15:00']), leftOver],
      day: { shiftEnd: at('15:00'), payHours: 9, paySource: 'job_times' },
    },
  ],
  [
    'a job that was left over is paid beside the clocked hours where the next day has no clock',
    {
      clock: clocked('07:00', '15:00'),
      jobs: [leftOver],
      day: { shiftMinutes: 480, payHours: 9, paySource: 'shift' },
    },
  ],
  [
    'a job that begins more than twelve hours after the clock is paid within its shift alone',
    { clock: clocked('07:00', '20:00'), jobs: [jobOf(['19:10', '20:30'])], day: { payHours: 13 } },
  ],
  ['a job that nobody began is no work', { jobs: [jobOf()], day: undefined }],
  [
    'what was done in a shift of another day is paid there',
    {
      otherClock: clocked('07:00', '15:00', { scheduled_date: '2025-01-07' }),
      jobs: [jobOf(['12:00', '15:02'])],
      day: { payHours: 0, paySource: 'shift', onSiteMinutes: 182 },
    },
  ],
  [
    'and what was done outside of it here',
    {
      otherClock: clocked('07:00', '12:00', { scheduled_date: '2025-01-07' }),
      jobs: [jobOf(['08:00', '09:00']), jobOf(['12:00', '15:00'])],
      day: { payHours: 3, paySource: 'job_times' },
    },
  ],
  [
    'who clocks on after a job has begun that was left over is paid once too',
    {
      otherClock: clocked('07:00', '15:00', { scheduled_date: '2025-01-07' }),
      jobs: [jobOf(['06:55', '12:00'])],
      day: { payHours: 0 },
    },
  ],
  [
    'where the time on site is paid, two jobs at once are paid once',
    {
      clock: clocked('13:00', null),
      jobs: [jobOf(['08:00', '12:00']), jobOf(['09:00', '10:00'])],
      day: { payHours: 4, paySource: 'on_site' },
    },
  ],
])('%s', (_case, { clock, otherClock, jobs = [], day }) => {
  const entries = [clock, otherClock].flatMap((entry) => entry ?? []);
  const [section] = buildSections([tom], jobs, entries, [MONDAY], undefined, (date) => date === MONDAY);
  if (day) expect(section!.days).toEqual([expect.objectContaining(day)]);
  else expect(section).toBeUndefined();
});

test('a job that was left over is paid once where the next day has no clock, also in reports that end between', () => {
  const [tuesday, isMonday] = ['2025-01-07', (day: string) => day === MONDAY];
  const onTuesday = (from: string, to: string, scheduled_date = tuesday) =>
    jobOf(['08:00', '09:00'], {
      scheduled_date,
      started_at: at(from, tuesday),
      completed_at: at(to, tuesday),
    });
  const jobs = [
    onTuesday('08:00', '09:00'),
    onTuesday('09:10', '10:00', MONDAY),
    onTuesday('11:00', '12:00', MONDAY),
    onTuesday('12:10', '15:00'),
    onTuesday('15:10', '16:10', MONDAY),
  ];
  const [section] = buildSections([tom], jobs, []);
  expect(section!.days.map(({ date, payHours }) => [date, payHours])).toEqual([
    [MONDAY, 1],
    [tuesday, 7],
  ]);
  const [leftOver] = buildSections([tom], jobs.slice(0, 4), [])[0]!.days;
  expect(leftOver).toMatchObject({ payHours: 0, paySource: 'job_times' });
  const [monday] = buildSections([tom], jobs, [], [MONDAY], undefined, isMonday);
  expect(monday!.days).toEqual([section!.days[0]]);
});

test('two jobs that were left over, done around one of the day, are not paid for the time between', () => {
  const tuesday = '2025-01-07';
  const onTuesday = (from: string, to: string, scheduled_date = MONDAY) =>
    jobOf(['08:00', '09:00'], {
      scheduled_date,
      started_at: at(from, tuesday),
      completed_at: at(to, tuesday),
    });
  const jobs = [
    onTuesday('08:00', '09:00'),
    onTuesday('09:10', '10:50', tuesday),
    onTuesday('11:00', '12:00'),
  ];
  const [section] = buildSections([tom], jobs, []);
  expect(section!.totalPayHours).toBeCloseTo(4);
});

test('each day is paid by the rate of that day, and without one it has hours but no pay', () => {
  const entries = [clocked('07:00', '15:00'), clocked('07:00', '11:00', { scheduled_date: '2025-01-07' })];
  entries[1]!.clock_in = at('07:00', '2025-01-07');
  entries[1]!.clock_out = at('11:00', '2025-01-07');
  const [paid] = buildSections([tom], [], entries);
  expect(paid).toMatchObject({ totalPayHours: 12, totalPay: 360 });
  const past_rates = [{ until: '2025-01-07', rate: 20 }];
  const [raised] = buildSections([{ ...tom, past_rates }], [], entries);
  expect(raised).toMatchObject({ hourlyRate: 30, totalPay: 280, days: [{ pay: 160 }, { pay: 120 }] });
  const lapsed = [
    { until: '2025-01-06', rate: 20 },
    { until: '2025-01-07', rate: null },
  ];
  const [partly] = buildSections([{ ...tom, past_rates: lapsed }], [], entries);
  expect(partly).toMatchObject({ totalPay: null, days: [{ pay: null }, { pay: 120 }] });
  const [unpaid] = buildSections([{ ...tom, hourly_rate: null }], [], entries);
  expect(unpaid).toMatchObject({ totalPayHours: 12, totalPay: null, days: [{ pay: null }, { pay: null }] });
});

test('each day is paid in whole cents, which add up to the total', () => {
  const entries = ['2025-01-06', '2025-01-07', '2025-01-08'].map((day) =>
    clocked('07:00', null, { scheduled_date: day, clock_in: at('07:00', day), clock_out: at('14:25', day) }),
  );
  const [section] = buildSections([{ ...tom, hourly_rate: 32.5 }], [], entries);
  expect(section!.days.map(({ pay }) => pay)).toEqual([241.04, 241.04, 241.04]);
  expect(section!.totalPay).toBeCloseTo(723.12, 6);
});

test('who is listed, in which order, and which days are missing', () => {
  const week = [0, 1, 2, 3, 4, 5, 6].map((days) => daysAfter(MONDAY, days));
  const members = [
    aMember({ user_id: 'zoe', display_name: 'Zoë' }),
    tom,
    aMember({ user_id: 'left', display_name: 'Len', is_active: false }),
    aMember({ user_id: 'sam', display_name: 'Sam', role: 'admin' }),
  ];
  // Because of this job, Tuesday isn't missing for Tom, although he never began it.
  const jobs = [jobOf(undefined, { scheduled_date: '2025-01-07' })];
  const sections = buildSections(members, jobs, [clocked('07:00', '15:00')], week, '2025-01-08');
  expect(sections.map(({ displayName, missingDates }) => [displayName, missingDates])).toEqual([
    ['Sam', ['2025-01-06', '2025-01-07', '2025-01-08']],
    ['Tom', ['2025-01-08']],
    ['Zoë', ['2025-01-06', '2025-01-07', '2025-01-08']],
  ]);
});

import { describe, expect, test } from 'vitest';
import { home, kmNorth } from '../../../tests/support/runs.ts';
import {
  type DayJob,
  type DayPlanInput,
  type JobArrival,
  matchRecordedLegsDetailed,
  planDayLegs,
  type RecordedLeg,
  unresolvedStops,
  visitsWithJobStamps,
  workedJobs,
} from './dayPlan';

const date = '2026-10-04';
const tz = 'Australia/Sydney';
/** A time of that day in Sydney, 11 hours ahead of UTC */
const at = (time: string) => new Date(`${date}T${time}+11:00`).toISOString();
const visit = (arrived: string, departed?: string) => ({
  arrivedAt: at(arrived),
  departedAt: departed ? at(departed) : null,
});

const aJob = (id: string, fields: Partial<DayJob> = {}): DayJob => ({
  id,
  status: 'completed',
  sort_order: id.charCodeAt(0),
  created_at: null,
  scheduled_time: null,
  duration_minutes: 30,
  ...kmNorth(id.charCodeAt(0) - 93),
  label: `Client ${id}`,
  purpose: `Mowing for ${id}`,
  ...fields,
});

const plan = (fields: Partial<DayPlanInput>) =>
  planDayLegs({
    driverId: 'dee',
    date,
    tz,
    start: { point: home, label: 'Home' },
    useStart: true,
    jobs: [],
    visits: {},
    homeOffice: null,
    dayOver: true,
    ...fields,
  });
const drives = (fields: Partial<DayPlanInput>) => plan(fields).map(({ from, to }) => `${from.ref}>${to.ref}`);

const [a, b, c] = ['a', 'b', 'c'].map((id) => aJob(id)) as [DayJob, DayJob, DayJob];
const waiting = aJob('w', { status: 'pending' });

test.each<[string, Partial<DayPlanInput>, string[]]>([
  ['the owner drives there and back', { jobs: [a] }, ['start>a', 'a>end']],
  ['crew drive between jobs only', { jobs: [a, b, c], useStart: false }, ['a>b', 'b>c']],
  [
    'two jobs at one place are no drive',
    { jobs: [a, { ...b, lat: a.lat, lng: a.lng }] },
    ['start>a', 'b>end'],
  ],
  [
    'nor are two at one address that is on no map',
    { jobs: ['a', 'b'].map((id) => aJob(id, { lat: null, lng: null, label: 'Ann' })), useStart: false },
    [],
  ],
  ['one job is no drive for crew', { jobs: [a], useStart: false }, []],
  ['nothing worked, nothing driven', { jobs: [waiting] }, []],
  ['today, with a job to go', { jobs: [a, waiting], dayOver: false }, ['start>a']],
  [
    'today, at the last job',
    { jobs: [a, waiting], visits: { w: visit('10:00') }, dayOver: false },
    ['start>a', 'a>w', 'w>end'],
  ],
  [
    'a skipped job was not worked, even if somebody was there',
    { jobs: [a, { ...b, status: 'skipped' }], visits: { b: visit('09:00') }, dayOver: false },
    ['start>a', 'a>end'],
  ],
])('%s', (_case, input, expected) => {
  expect(drives(input)).toEqual(expected);
});

test('jobs are in the order of the arrivals once each has one', () => {
  const jobs = [b, a];
  const order = (visits: DayPlanInput['visits']) => workedJobs({ jobs, visits }).map(({ id }) => id);
  expect(order({ a: visit('11:00'), b: visit('09:00') })).toEqual(['b', 'a']);
  expect(order({ b: visit('09:00') })).toEqual(['a', 'b']);
  expect(jobs).toEqual([b, a]);
});

describe('a planned drive', () => {
  test('takes its times from the visits, and says when one is missing', () => {
    const visits = { a: visit('09:00', '09:40'), b: visit('10:00'), c: visit('11:00', '11:30') };
    expect(plan({ jobs: [a, b, c], visits })).toMatchObject([
      { startedAt: null, endedAt: at('09:00'), missedFence: false, trustedTimes: true, directLookup: true },
      { startedAt: at('09:40'), endedAt: at('10:00'), missedFence: false, trustedTimes: true },
      { startedAt: null, endedAt: at('11:00'), missedFence: true, trustedTimes: false },
      { startedAt: at('11:30'), endedAt: null, missedFence: false, trustedTimes: true, directLookup: false },
    ]);
  });

  test('takes its times from the schedule when nobody was seen', () => {
    const jobs = [
      aJob('a', { scheduled_time: '7:05' }),
      aJob('b', { scheduled_time: '09:00:00', duration_minutes: null }),
    ];
    expect(plan({ jobs })).toMatchObject([
      { startedAt: null, endedAt: at('07:05'), missedFence: false },
      { startedAt: at('07:35'), endedAt: at('09:00'), missedFence: false, trustedTimes: false },
      { startedAt: null, endedAt: null, missedFence: false },
    ]);
  });

  test('from and to home is business only for a home office', () => {
    const classes = (homeOffice: boolean | null) =>
      plan({ jobs: [a, b], homeOffice }).map(({ classification }) => classification);
    expect(classes(null)).toEqual(['commuting', 'business', 'commuting']);
    expect(classes(true)).toEqual(['business', 'business', 'business']);
  });

  test('has a key of its own', () => {
    const keys = plan({
      jobs: [a, b, { ...a, sort_order: 200 }, { ...b, sort_order: 201 }],
      useStart: false,
    });
    expect(keys.map(({ key }) => key)).toEqual([`dee:${date}:a>b`, `dee:${date}:b>a`, `dee:${date}:a>b#2`]);
  });
});

test.each<[string, string, string, boolean]>([
  ['twelve hours', at('06:00'), at('18:00'), true],
  ['a moment more', at('06:00'), at('18:00:00.001'), false],
  ['completed before it was started', at('10:00'), at('09:00'), false],
  ['started before the job moved to this day', '2026-10-03T03:00:00Z', '2026-10-03T04:00:00Z', false],
])('a job without a visit takes its own times: %s', (_case, started_at, completed_at, isTaken) => {
  const visits = visitsWithJobStamps({}, [{ id: 'a', started_at, completed_at }], { date, tz });
  expect(visits).toEqual(isTaken ? { a: { arrivedAt: started_at, departedAt: completed_at } } : {});
});

test("a visit goes before the job's own times", () => {
  const visits = { a: visit('09:00') };
  const stamps = { id: 'a', started_at: at('08:00'), completed_at: at('10:00') };
  expect(visitsWithJobStamps(visits, [stamps])).toEqual(visits);
});

describe('recordings', () => {
  const visits = { a: visit('09:00', '09:40'), b: visit('10:00', '10:30'), c: visit('11:00', '11:30') };
  /** a to b, from 09:40 to 10:00, then b to c, from 10:30 to 11:00 */
  const legs = plan({ jobs: [a, b, c], visits, useStart: false });
  const recording = (drive: string, from: string, to: string, day = date): RecordedLeg => {
    const [fromRef = '', toRef = ''] = drive.split('>');
    return { date: day, fromRef, toRef, metres: 4000, startedAt: at(from), endedAt: at(to) };
  };
  const match = (...recorded: RecordedLeg[]) => matchRecordedLegsDetailed(legs, date, recorded);

  test.each<[string, RecordedLeg[], number[], boolean[]]>([
    [
      'each drive takes its own',
      [recording('b>c', '10:30', '11:00'), recording('a>b', '09:40', '10:00')],
      [1, 0],
      [],
    ],
    [
      'the one at the right time, within five minutes',
      [recording('a>b', '09:34', '10:00'), recording('a>b', '09:36', '10:04')],
      [1, -1],
      [],
    ],
    ['the same places at another time', [recording('a>b', '07:00', '07:30')], [0, -1], []],
    ['other places at just that time', [recording('a>x', '09:41', '09:59')], [0, -1], []],
    ['other places at another time', [recording('a>x', '09:30', '09:59')], [-1, -1], []],
    ['another day', [recording('a>b', '09:40', '10:00', '2026-10-03')], [-1, -1], []],
    [
      'two that fit equally: neither, not even for another drive',
      [recording('a>b', '09:40', '09:50'), recording('a>b', '09:50', '10:00')],
      [-1, -1],
      [true, false],
    ],
  ])('%s', (_case, recorded, index, ambiguous) => {
    expect(match(...recorded)).toEqual({
      index,
      ambiguous: ambiguous.length ? ambiguous : [false, false],
    });
  });

  test('one that two drives want belongs to neither', () => {
    const [leg] = legs;
    const recorded = [recording('a>b', '09:40', '10:00')];
    expect(matchRecordedLegsDetailed([leg!, leg!], date, recorded)).toEqual({
      index: [-1, -1],
      ambiguous: [true, true],
    });
  });

  test('a drive whose times are only planned takes one of its places alone', () => {
    const planned = legs.map((leg) => ({ ...leg, trustedTimes: false }));
    const taken = (drive: string) =>
      matchRecordedLegsDetailed(planned, date, [recording(drive, '09:40', '10:00')]).index;
    expect(taken('a>x')).toEqual([-1, -1]);
    expect(taken('a>b')).toEqual([0, -1]);
  });
});

describe('stops at no known place', () => {
  const stop = (from: string, to: string, km = 10) => ({
    date,
    ...kmNorth(km),
    startedAt: at(from),
    endedAt: at(to),
  });
  const isLeft = (each: ReturnType<typeof stop>, arrivals: JobArrival[] = []) =>
    unresolvedStops([each], { [date]: [kmNorth(5)] }, home, arrivals).length === 1;

  test('150 m around jobs and the start place are known', () => {
    const left = [0.149, 0.151, 5.149, 5.151].map((km) => isLeft(stop('10:00', '10:20', km)));
    expect(left).toEqual([false, true, false, true]);
  });

  test.each<[string, string, string, number, boolean]>([
    ['a stop that was mostly the drive to a job', '10:00:00', '10:10:30', 12, false],
    ['twelve minutes, of which the drive takes one', '10:00:00', '10:12:00', 12, true],
    ['no arrival within two minutes', '10:00:00', '10:10:29', 12, true],
    ['an arrival at the stop itself', '10:02:00', '10:12:00', 10.1, true],
  ])('%s', (_case, from, to, arrivalKm, expected) => {
    const arrival = { date, at: at('10:12:30'), ...kmNorth(arrivalKm) };
    expect(isLeft(stop(from, to), [arrival])).toBe(expected);
  });
});

import { expect, test, vi } from 'vitest';
import { aVisit } from '../../../tests/support/timeVisits.ts';
import { notifyJobTimerWrite, subscribeJobTimerWrites } from '@/timer/jobTimerWrites';
import {
  applyTimerSteps,
  describeTimer,
  isCurrentTimer,
  planTimerSteps,
  runsJob,
  type TimedJob,
  type TimerStep,
} from './steps';
import type { JobTimeVisit } from './recordedVisits';

// Brisbane's 6 January begins at 14:00 UTC on the 5th.
test.each([
  ['started on its day', '2025-01-05T14:10Z', '2025-01-05T15:00Z', '2025-01-07T00:00Z', true],
  ['started the night before, and still runs', '2025-01-05T13:30Z', null, '2025-01-06T01:30Z', true],
  ['the same, forgotten', '2025-01-05T13:30Z', null, '2025-01-06T01:31Z', false],
  ['timed before the job was moved', '2025-01-05T13:00Z', '2025-01-05T13:30Z', '2025-01-05T14:30Z', false],
  ['unreadable', 'early', null, '2025-01-06T00:00Z', false],
])('a timer that was %s', (_case, start, end, now, counts) => {
  expect(isCurrentTimer(start, end, '2025-01-06', 'Australia/Brisbane', Date.parse(now))).toBe(counts);
});

test('unassigned work is run by the owner alone', () => {
  expect(['sam', 'tom', null].map((user) => runsJob({}, user, 'sam'))).toEqual([true, false, false]);
  expect(['sam', 'tom'].map((user) => runsJob({ assigned_to: 'tom' }, user, 'sam'))).toEqual([false, true]);
});

const running: TimedJob = { id: 'a', status: 'pending', started_at: 'nine', scheduled_date: '2025-01-06' };
const stop: TimerStep = {
  jobId: 'a',
  kind: 'stop',
  inferred: false,
  patch: { completed_at: 'ten' },
  guard: { startedAt: 'nine', running: true, scheduledDate: '2025-01-06', lead: null },
};

test('a stop keeps the start, and a new start takes the old stop away', () => {
  const stopped = applyTimerSteps([running], [stop]);
  expect(stopped).toEqual([{ ...running, completed_at: 'ten' }]);
  const patch = { started_at: 'noon', completed_at: null };
  const start: TimerStep = { ...stop, kind: 'start', patch, guard: { startedAt: 'nine', running: false } };
  expect(applyTimerSteps(stopped, [start])).toEqual([{ ...running, ...patch }]);
});

test.each<Partial<TimedJob>>([
  { status: 'completed' },
  { archived: true },
  { started_at: 'eight' },
  { completed_at: 'half past nine' },
  { scheduled_date: '2025-01-07' },
  { assigned_to: 'tom' },
])('a step leaves a job alone that has changed to %o', (change) => {
  const job = { ...running, ...change };
  expect(applyTimerSteps([job], [stop])[0]).toBe(job);
});

test('a listener that fails keeps no other from hearing of a write', () => {
  const heard = vi.fn();
  const stops = [() => JSON.parse('') as void, heard].map(subscribeJobTimerWrites);
  notifyJobTimerWrite('sam');
  stops.forEach((stopListening) => stopListening());
  notifyJobTimerWrite('sam');
  expect(heard.mock.calls).toEqual([['sam']]);
});

const at = (time: string, day = '2025-01-06') => `${day}T${time}Z`;
const NOON = Date.parse(at('12:00'));
const stay = (from: string, to: string | null = null, fields: Partial<JobTimeVisit> = {}) =>
  aVisit({ job_id: 'a', arrived_at: at(from), departed_at: to && at(to), ...fields });
const plan = (visits: JobTimeVisit[], job: Partial<TimedJob> = {}, neighbours?: ReadonlySet<string>) =>
  planTimerSteps(
    [{ id: 'a', status: 'pending', scheduled_date: '2025-01-06', ...job }],
    new Map([['a', visits]]),
    'sam',
    'UTC',
    new Set(),
    NOON,
    neighbours,
  );

test.each<[string, JobTimeVisit[], Partial<TimedJob>, Partial<TimerStep> | undefined, marks: number]>([
  [
    'an arrival',
    [stay('11:00')],
    {},
    { kind: 'start', patch: { started_at: at('11:00'), completed_at: null } },
    1,
  ],
  [
    'a departure',
    [stay('11:00', '11:55')],
    { started_at: at('11:00') },
    { kind: 'stop', patch: { completed_at: at('11:55') } },
    2,
  ],
  ['one that the worker may take back', [stay('11:00', '11:56')], { started_at: at('11:00') }, undefined, 1],
  [
    'the same, proven',
    [stay('11:00', '11:56', { exit_proven: true })],
    { started_at: at('11:00') },
    { kind: 'stop' },
    2,
  ],
  ['an arrival that was told late', [stay('11:00', null, { inferred_arrival: true })], {}, undefined, 1],
  [
    'two whole visits',
    [stay('11:00', '11:30'), stay('10:00', '10:30', { inferred_exit: true })],
    {},
    { kind: 'start_stop', inferred: true, patch: { started_at: at('10:00'), completed_at: at('10:30') } },
    4,
  ],
  [
    'a return after which the worker stays',
    [stay('10:00', '10:30'), stay('11:00')],
    {},
    { kind: 'start', patch: { started_at: at('10:00'), completed_at: null } },
    3,
  ],
  [
    'a departure before the worker tapped Start',
    [stay('10:00', '10:30')],
    { started_at: at('10:40') },
    undefined,
    2,
  ],
  [
    'a return to a stopped timer',
    [stay('11:00')],
    { started_at: at('09:00'), completed_at: at('10:00') },
    undefined,
    1,
  ],
  [
    "yesterday's forgotten timer",
    [stay('11:00')],
    { started_at: at('22:00', '2025-01-05') },
    {
      kind: 'start',
      guard: {
        startedAt: at('22:00', '2025-01-05'),
        running: false,
        scheduledDate: '2025-01-06',
        lead: null,
      },
    },
    1,
  ],
  ['an arrival 4 minutes ahead', [stay('12:04')], {}, { kind: 'start' }, 1],
  ['an arrival 6 minutes ahead', [stay('12:06')], {}, undefined, 0],
  [
    'an open visit of 12 hours',
    [stay('23:59', null, { arrived_at: at('23:59', '2025-01-05') })],
    { scheduled_date: null },
    undefined,
    0,
  ],
  [
    'a visit 47 hours ago',
    [stay('', null, { arrived_at: at('13:00', '2025-01-04'), departed_at: at('14:00', '2025-01-04') })],
    { scheduled_date: '2025-01-04' },
    { kind: 'start_stop' },
    2,
  ],
  [
    'a visit 49 hours ago',
    [stay('', null, { arrived_at: at('11:00', '2025-01-04'), departed_at: at('12:30', '2025-01-04') })],
    { scheduled_date: '2025-01-04' },
    undefined,
    0,
  ],
  [
    'a visit before the job was moved',
    [stay('10:00', '11:00')],
    { scheduled_date: '2025-01-07' },
    undefined,
    0,
  ],
  [
    'the departure from a job that was moved during the visit',
    [stay('10:00', '11:00')],
    { scheduled_date: '2025-01-07', started_at: at('10:00') },
    { kind: 'stop', patch: { completed_at: at('11:00') } },
    2,
  ],
  ['a visit that counts no longer', [stay('10:00', '11:00', { ignored: true })], {}, undefined, 0],
  ["a colleague's visit", [stay('10:00', '11:00', { worker_id: 'tom' })], {}, undefined, 0],
  ["a colleague's job", [stay('10:00', '11:00')], { assigned_to: 'tom' }, undefined, 0],
  ['a job that is done', [stay('10:00', '11:00')], { status: 'completed' }, undefined, 0],
])('%s', (_case, visits, job, step, marks) => {
  const planned = plan(visits, job);
  expect(planned.steps).toEqual(step ? [expect.objectContaining(step)] : []);
  expect(planned.marks).toHaveLength(marks);
});

test('a job with neighbours waits for a tap on Start, but stops by itself', () => {
  const neighbours = new Set(['a']);
  expect(plan([stay('11:00')], {}, neighbours)).toMatchObject({ steps: [], marks: [expect.any(String)] });
  expect(plan([stay('10:00', '11:00')], { started_at: at('10:10') }, neighbours).steps).toMatchObject([
    { kind: 'stop' },
  ]);
});

test.each<[string, Partial<JobTimeVisit>, string, string]>([
  ['as they were recorded', {}, 'auto', 'auto'],
  ['with a concluded departure', { inferred_exit: true }, 'auto', 'inferred'],
  ['with a corrected arrival', { raw_arrived_at: at('09:50') }, 'manual', 'auto'],
  ['corrected a moment ago', { pending: true }, 'manual', 'manual'],
  ['of a visit that was left out', { ignored: true }, 'manual', 'manual'],
])("a timer's times, %s", (_case, fields, startSource, stopSource) => {
  const visits = [stay('08:00', '09:00'), stay('10:00', '11:00', fields)];
  expect(describeTimer('2025-01-06T10:00:00.000+00:00', at('11:00'), visits)).toEqual({
    startSource,
    stopSource,
    linked: fields.ignored ? [] : [visits[1]],
  });
  expect(describeTimer(at('10:00'), null, visits).stopSource).toBeNull();
});

import { expect, test } from 'vitest';
import { aPlanRow as job } from '../../../tests/support/planRows.ts';
import { home } from '../../../tests/support/runs.ts';
import { makeTimesCalculator } from './lockPlan';
import { makeOrderChecks } from './orderChecks';
import type { SharedRouteRow } from './types';

// The day begins at 07:30. A drive within one place takes 4 minutes, one of 4 km takes 10.
const checksOf = (jobs: SharedRouteRow[], nowMinutes?: number) =>
  makeOrderChecks(jobs, makeTimesCalculator({ home, nowMinutes }), nowMinutes);

const lock = (fixed_start_time: string, fields = {}) => job('L', 0, { fixed_start_time, ...fields });
const hour = { duration_minutes: 60 };
const short = (id: string) => job(id, 0, { duration_minutes: 10 });

test.each<[string, SharedRouteRow[], number | undefined, Record<string, boolean>]>([
  [
    'ten minutes to spare before a lock',
    [short('a'), lock('08:12'), short('b')],
    undefined,
    { 'a b L': true },
  ],
  ['nine', [short('a'), lock('08:11'), short('b')], undefined, { 'a b L': false }],
  [
    'late for a lock as before, or by another job’s fault',
    [job('a', 0), job('b', 0), lock('08:00'), job('c', 0), job('d', 0)],
    undefined,
    { 'a b L d c': true, 'b a L c d': false },
  ],
  [
    'whoever has a lock never finishes later than in the best order so far',
    [lock('07:40'), job('b', 8), job('a', 4)],
    undefined,
    { 'L b a': true, 'L a b': true, 'a L b': false },
  ],
  ['who has none may', [job('a', 4), job('b', 8)], undefined, { 'b a': true }],
  ['a job that would have to be done by now', [short('a'), job('b', 0)], 480, { 'b a': false }],
  [
    'work that was passed over takes its time before the next lock',
    [job('p', 0, hour), job('done', 0, { status: 'completed' }), lock('12:00'), job('b', 0, hour)],
    600,
    { 'p done b L': false, 'done p L b': true },
  ],
  [
    'so does a missed appointment',
    [job('p', 0, { ...hour, fixed_start_time: '08:00' }), lock('12:00'), job('b', 0, hour)],
    600,
    { 'p b L': false, 'p L b': true },
  ],
  [
    'what is skipped takes no time',
    [lock('07:40'), job('a', 0, { status: 'skipped' })],
    undefined,
    { 'a L': true },
  ],
])('%s', (_case, jobs, now, orders) => {
  const isFeasible = checksOf(jobs, now).makeFeasibilityTest();
  for (const [order, expected] of Object.entries(orders))
    expect([order, isFeasible(order.split(' '))]).toEqual([order, expected]);
});

test('an order that was feasible no longer is once a shorter one was found', () => {
  const isFeasible = checksOf([lock('07:40'), job('b', 8), job('a', 4)]).makeFeasibilityTest();
  expect(['L b a', 'L a b', 'L b a'].map((order) => isFeasible(order.split(' ')))).toEqual([
    true,
    true,
    false,
  ]);
});

test('a helper can be late for a lock because of another’s order', () => {
  const shared = job('S', 0, { assigned_to: 'kim', helper_id: 'lee' });
  const jobs = [lock('07:50', { assigned_to: 'lee' }), shared, job('a', 0, { assigned_to: 'kim' })];
  const { missedLocks } = checksOf(jobs);
  const late = (order: string) =>
    ['kim', 'lee', ''].map((person) => missedLocks(order.split(' '), person).length > 0);
  expect(late('L S a')).toEqual([false, false, false]);
  expect(late('S L a')).toEqual([false, true, false]);
  // A lock that has passed can't be missed.
  expect(checksOf(jobs, 540).missedLocks(['S', 'L', 'a'], 'lee')).toEqual([]);
});

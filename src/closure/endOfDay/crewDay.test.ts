import { expect, test } from 'vitest';
import { aHomeJob } from '../../../tests/support/homeJobs.ts';
import { setCachedBusinessId } from '@/core/identity';
import { crewJobsOn } from '@/hours/crewRows';
import type { HomeJob } from '@/run/home/types';
import { crewDayRows, hasPriceOutlier, priceSpread } from './crewDay';

const names = new Map([
  ['tom', 'Tom'],
  ['ana', 'Ana'],
]);
const done = (price: number, fields: Partial<HomeJob> = {}) =>
  aHomeJob({ status: 'completed', assigned_to: 'tom', price, ...fields });
const times = { started_at: '2025-01-06T08:00:00Z', completed_at: '2025-01-06T10:00:00Z' };

test("the margin is what a member's own jobs earned, without prepaid ones, less the shift's pay", () => {
  const jobs = [
    done(250, { helper_id: 'ana', ...times }),
    done(50, { payment_status: 'prepaid' }),
    aHomeJob({ assigned_to: 'tom', status: 'skipped' }),
  ];
  const clock = {
    shiftHours: new Map([['tom', 7.5]]),
    formerStays: [],
    clockedIn: new Set(['tom']),
    rates: new Map([
      ['tom', 30],
      ['ana', 30],
    ]),
  };
  expect(crewDayRows(jobs, names, clock)).toEqual([
    { id: 'tom', name: 'Tom', done: 2, total: 3, shiftHours: 7.5, margin: 25, missing: false },
    { id: 'ana', name: 'Ana', done: 1, total: 1, shiftHours: null, margin: null, missing: true },
  ]);
});

test('nobody is missed on the clock who left it running, whose jobs have times, or who owns the business', () => {
  setCachedBusinessId('owner');
  const clock = { shiftHours: new Map(), formerStays: [], clockedIn: new Set(['ana']), rates: new Map() };
  const jobs = [done(60, times), ...['ana', 'owner'].map((assigned_to) => done(60, { assigned_to }))];
  const rows = crewDayRows(jobs, new Map([...names, ['owner', 'Olive']]), clock);
  expect(rows.map(({ shiftHours, missing }) => [shiftHours, missing])).toEqual([
    [2, false],
    [null, false],
    [null, false],
  ]);
});

test.each([
  [
    [80, 80, 95],
    [80, 95],
  ],
  [[80, 80, 80], null],
  [[40, 400], null],
])('prices of %s', (prices, spread) => {
  const otherDay = done(1, { scheduled_date: '2025-01-07' });
  const found = priceSpread(crewJobsOn([...prices.map((price) => done(price)), otherDay], '2025-01-06'));
  expect(found && [found.lowest.price, found.highest.price]).toEqual(spread);
});

test.each([
  [40, 400, 3, true],
  [40, 400, 2, false],
  [60, 60, 3, false],
  [NaN, 400, 3, false],
])('prices from %d to %d among %d jobs deserve a look: %s', (lowest, highest, count, expected) => {
  expect(hasPriceOutlier(lowest, highest, count)).toBe(expected);
});

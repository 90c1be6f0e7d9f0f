/*
 * Checks the fallbacks of the revenue goal and of the working minutes, and when a prepaid visit
 * covers a job.
 */
import { expect, test } from 'vitest';
import { aJob } from '../../../../tests/support/records.ts';
import { capacityOn, revenueGoal, toHomeJob } from './dayRules';

test.each([
  [0, 500],
  [null, 500],
  ['lots', 500],
  ['650', 650],
])('a goal of %s counts as %s', (stored, goal) => {
  expect(revenueGoal(stored)).toBe(goal);
});

// These days are a Sunday, a Monday and a Tuesday. Sunday's stored 0 must stay 0, while Tuesday
// has no entry and gets the usual 400.
test.each([
  ['2025-04-06', 0],
  ['2025-04-07', 480],
  ['2025-04-08', 400],
])('%s has %s working minutes', (day, minutes) => {
  const week = [
    { day_of_week: 0, max_minutes: 0 },
    { day_of_week: 1, max_minutes: 480 },
  ];
  expect(capacityOn(day, week)).toBe(minutes);
});

test.each([
  ['to the cent', {}, true],
  ['a cent short', { price_per_visit_cents: 5509 }, false],
  ['at any price', { price_per_visit_cents: null }, true],
  ['typed in another way', { service_type: 'lawn mowing ' }, true],
  ['another service', { service_type: 'Hedges' }, false],
  ['another client', { client_id: 'bo' }, false],
])('prepaid visits cover a job: %s', (_case, fields, isCovered) => {
  // The price of 55.1 is 5510 cents, just what the balance covers, so 5509 must fail. A null price
  // counts as unlimited.
  const job = aJob({ client_id: 'ivy', price: 55.1 });
  const balance = { client_id: 'ivy', service_type: 'Lawn mowing', price_per_visit_cents: 5510, ...fields };
  expect(
    toHomeJob(job, { authorities: [], highVolumeServices: [], balances: [balance], team: [] }).has_prepaid,
  ).toBe(isCovered);
});

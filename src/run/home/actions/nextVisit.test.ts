import { expect, test } from 'vitest';
import type { Row } from '../../../../local/rows.ts';
import { aJob } from '../../../../tests/support/records.ts';
import { NO_FACTS, toHomeJob } from '../day/dayRules';
import { hasLaterVisit, nextOfflineRecurrenceDate, nextVisitToBook } from './nextVisit';

const weekly = (fields: Partial<Row<'jobs'>> = {}) => {
  const series = { client_id: 'nora', frequency: 'Weekly', scheduled_date: '2026-03-02', visit_number: 3 };
  return toHomeJob(aJob({ ...series, ...fields }), NO_FACTS);
};

test.each([
  ['2026-01-31', 'Monthly', '2026-02-28'],
  ['2026-01-01', 'Quarterly', '2026-04-01'],
  ['2026-02-30', 'Weekly', null],
  ['2026-01-01', 'Sometimes', null],
])('after %s, %s: %s', (day, frequency, next) => {
  expect(nextOfflineRecurrenceDate(day, frequency)).toBe(next);
});

test.each([
  [{ end_after_visits: 3 }, false],
  [{ end_after_visits: 4 }, true],
  [{ end_on_date: '2026-03-08' }, false],
  [{ end_on_date: '2026-03-09' }, true],
  [{ frequency: null }, false],
])('a series with %o goes on: %s', (fields, goesOn) => {
  expect(nextVisitToBook(weekly(fields), 'business') !== null).toBe(goesOn);
});

test('the next visit has the extras of its own number, or without a template those of this one', () => {
  const extra_items = [{ description: 'Edges', price: 10 }];
  expect(nextVisitToBook(weekly({ extra_items, pass_fees_to_client: false }), 'business')).toMatchObject({
    scheduled_date: '2026-03-09',
    visit_number: 4,
    extra_items,
    pass_fees_to_client: false,
  });

  const hedge = {
    description: 'Hedge',
    price: 30,
    duration_minutes: 20,
    every_n_visits: 2,
    start_at_visit: 2,
  };
  const recurring_items = { base: { price: 50, duration_minutes: 30 }, items: [hedge] };
  expect(nextVisitToBook(weekly({ extra_items, recurring_items }), 'business')).toMatchObject({
    price: 80,
    duration_minutes: 50,
    extra_items: [{ description: 'Hedge', price: 30 }],
  });
  const plain = nextVisitToBook(weekly({ extra_items, recurring_items, visit_number: 4 }), 'business');
  expect(plain).toMatchObject({ price: 50, recurring_items });
  expect(plain).not.toHaveProperty('extra_items');
});

test.each([
  [{}, true],
  [{ property_id: 'beach house' }, false],
  [{ service_type: 'Hedges' }, false],
  [{ frequency: 'Fortnightly' }, false],
  [{ status: 'skipped' }, false],
  [{ scheduled_date: '2026-02-23' }, false],
] as const)('a visit with %o continues the series: %s', (fields, continues) => {
  expect(hasLaterVisit(weekly(), [weekly({ scheduled_date: '2026-03-09', ...fields })])).toBe(continues);
});

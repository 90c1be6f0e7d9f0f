import { expect, test } from 'vitest';
import {
  computeBillingSchedule,
  defaultSeasonFinish,
  deriveSeasonVisits,
  lastVisitDate,
  seasonProblem,
  seasonQuickPicks,
  seasonReview,
} from './schedule';

test.each([
  ['the finish need not be a visit', 'Weekly', '2026-09-10', { visits: 27, lastVisit: '2026-09-08' }],
  ['a visit on the finish counts', 'Fortnightly', '2026-03-24', { visits: 2, lastVisit: '2026-03-24' }],
  ['a finish before the start', 'Weekly', '2026-03-01', { visits: 1, lastVisit: '2026-03-10' }],
  ['an unknown frequency is a week', 'constructor', '2026-03-23', { visits: 2, lastVisit: '2026-03-17' }],
  ['no day of the calendar', 'Weekly', '2026-04-31', null],
])('the visits from 10 March: %s', (_case, frequency, finish, expected) => {
  expect(deriveSeasonVisits('2026-03-10', frequency, finish)).toEqual(expected);
  expect(lastVisitDate('2026-03-10', frequency, expected?.visits ?? 0)).toBe(expected?.lastVisit ?? null);
});

test('months later is the last day of a month that is too short', () => {
  expect(seasonQuickPicks('2026-01-31', 'Fortnightly')).toEqual([
    { months: 3, date: '2026-04-30', visits: 7 },
    { months: 6, date: '2026-07-31', visits: 13 },
    { months: 9, date: '2026-10-31', visits: 20 },
  ]);
  expect(defaultSeasonFinish('2026-08-31')).toBe('2027-02-28');
  expect(seasonQuickPicks('soon', 'Weekly')).toEqual([]);
});

test.each([
  ['the billing day is still to come', '2026-03-10', 15, 10, [2, '2026-03-15', '2026-04-15', 5000, 5000]],
  ['it has passed', '2026-03-10', 1, 10, [2, '2026-04-01', '2026-05-01', 5000, 5000]],
  ['it is the first visit’s', '2026-03-01', 1, 10, [3, '2026-03-01', '2026-05-01', 3334, 3332]],
  ['it is the last visit’s', '2026-03-02', 1, 14, [3, '2026-04-01', '2026-06-01', 4667, 4666]],
  ['it comes after the only visit', '2026-03-16', 15, 1, [1, '2026-04-15', '2026-04-15', 1000, 1000]],
  ['into a new year', '2026-12-20', 15, 9, [1, '2027-01-15', '2027-01-15', 9000, 9000]],
] as const)('the bills of weekly visits at 10.00: %s', (_case, first, billingDay, visits, expected) => {
  const bills = computeBillingSchedule(first, billingDay, visits, 7, 1000);
  const { totalPayments, firstBillingDate, lastBillingDate, monthlyAmountCents, lastBillCents } = bills;
  expect([totalPayments, firstBillingDate, lastBillingDate, monthlyAmountCents, lastBillCents]).toEqual(
    expected,
  );
});

const MARCH = '2026-03-01';
test.each([
  ['every day for a year', 'Daily', '2027-03-01', 100, MARCH, null],
  ['the finish is a day late, though no visit is', 'Weekly', '2027-03-02', 100, MARCH, 'too_long'],
  ['too long comes first', 'Weekly', '2027-03-02', 0, MARCH, 'too_long'],
  ['for nothing', 'Weekly', '2026-06-01', 0, MARCH, 'too_small'],
  ['5 cents in 4 bills leave none for the last', 'Monthly (4w)', '2026-06-21', 1, MARCH, 'too_small'],
  ['its first bill was due yesterday', 'Weekly', '2026-06-01', 100, '2026-03-16', 'billed_late'],
  ['it runs already, and its first bill is due today', 'Weekly', '2026-06-01', 100, '2026-03-15', null],
])('what is wrong with a season: %s', (_case, frequency, finish, visitPriceCents, today, expected) => {
  const review = seasonReview({
    firstVisit: MARCH,
    frequency,
    finish,
    visitPriceCents,
    billingDay: 15,
  });
  expect(seasonProblem(review!, today, MARCH, finish)).toBe(expected);
});

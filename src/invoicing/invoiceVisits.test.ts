/*
 * Checks which visit a new invoice is offered for, and which later visit can be moved once it is
 * sent. Both choices work on plain rows, with the time and zone passed in, so the results don't
 * depend on the clock of the machine. The rows are given out of order where the sorting matters.
 */
import { expect, test } from 'vitest';
import { aJob } from '../../tests/support/records';
import { chooseInvoiceVisit, rankInvoiceVisits, resolveFutureVisit } from './invoiceVisits';
import type { VisitRow } from '@/jobs/visits';

/** 1 March, 10:00 in Brisbane. */
const NOW = '2026-02-28T19:00:00-05:00';
/**
 * `NOW` is still 28 February by its own offset. Only in this zone is it 1 March, which makes
 * "yesterday" overdue and "this morning" not.
 */
const ZONE = 'Australia/Brisbane';

const visit = (id: string, scheduled_date: string, fields: Partial<VisitRow> = {}): VisitRow => ({
  ...aJob({ id, scheduled_date }),
  ...fields,
});

test('an invoice is for the soonest visit of two days, then the latest overdue, then the latest done', () => {
  // A visit from earlier today still counts as coming up. One without a time starts at midnight,
  // so it precedes 10:00, and equal starts go by id. 10:00 on 3 March is exactly 48 hours ahead
  // and still counts.
  const ranked = [
    visit('this morning', '2026-03-01', { start_time: '07:00:00' }),
    visit('no time a', '2026-03-03'),
    visit('no time b', '2026-03-03'),
    visit('in 48 hours', '2026-03-03', { start_time: '10:00' }),
    visit('yesterday', '2026-02-28', { start_time: '23:00' }),
    visit('last week', '2026-02-22'),
    visit('done today', '2026-03-01', { status: 'completed' }),
    visit('done in January', '2026-01-10', { status: 'completed' }),
  ] as const;
  // Each row has one reason to be left out, such as a start one minute past the 48 hours or a time
  // that can't be read.
  const others = [
    { scheduled_date: '2026-03-03', start_time: '10:01' },
    { start_time: 'soon' },
    { scheduled_date: null },
    { status: 'skipped' as const },
    { payment_status: 'paid' as const },
    { invoice_id: 'i' },
    { seasonal_plan_id: 's' },
    { archived: true },
  ].map((fields) => visit('left out', '2026-03-01', fields));
  const rows = [...others, ...ranked].reverse();
  expect(rankInvoiceVisits(rows, NOW, ZONE)).toEqual(ranked);
  expect(chooseInvoiceVisit(rows, NOW, ZONE)).toEqual({ visit: ranked[0], clear: false, eligibleCount: 8 });
  expect(rankInvoiceVisits(rows, 'now', ZONE)).toEqual([]);
});

// The visit costs 6000 cents: a balance at that price covers it and leaves nothing to invoice,
// while 5999 doesn't. With 5 of 5 visits used, nothing is left to cover it.
test.each([
  ['at its price', {}, 0],
  ['without a price', { price_per_visit_cents: null }, 0],
  ['a cent below', { price_per_visit_cents: 5999 }, 1],
  ['used up', { used_visits: 5 }, 1],
  ['of another service', { service_type: 'Hedging' }, 1],
])('a prepaid balance %s', (_case, fields, left) => {
  const balance = {
    service_type: 'Lawn mowing',
    price_per_visit_cents: 6000,
    used_visits: 4,
    total_visits: 5,
  };
  expect(rankInvoiceVisits([visit('a', '2026-03-01')], NOW, ZONE, [{ ...balance, ...fields }])).toHaveLength(
    left,
  );
});

test('the next visit is one that can be rescheduled, though any open one is a future visit', () => {
  const fixed = [
    visit('unsent', '2026-03-02', { status: 'pending_sync' }),
    visit('season', '2026-03-02', { seasonal_plan_id: 's' }),
    visit('hedge', '2026-03-02', { service_type: 'Hedging' }),
  ] as const;
  // "b" comes before "a" on the same day, because a visit without a time sorts after those with
  // one.
  const rows = [...fixed, visit('a', '2026-03-03'), visit('b', '2026-03-03', { start_time: '15:00' })];
  expect(resolveFutureVisit(rows, 'lawn mowing ').nextVisit?.id).toBe('b');
  // Without a property any address will do, so the shop's earlier visit wins. Null asks for the
  // client's own address and skips it.
  const twoHouses = [visit('shop', '2026-03-02', { property_id: 'shop' }), ...rows];
  expect(resolveFutureVisit(twoHouses, 'Lawn mowing').nextVisit?.id).toBe('shop');
  expect(resolveFutureVisit(twoHouses, 'Lawn mowing', null).nextVisit?.id).toBe('b');
  // None of these can be moved, but they still count as future visits.
  expect(resolveFutureVisit(fixed, 'Lawn mowing')).toEqual({ nextVisit: null, hasFutureVisit: true });
  expect(resolveFutureVisit([visit('a', '2026-03-03', { archived: true })], '').hasFutureVisit).toBe(false);
});

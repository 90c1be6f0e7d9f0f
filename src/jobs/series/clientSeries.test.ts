/*
 * Tests the check for a series the client already has, and the changes that move one to another
 * day. The rows are plain records with a fixed today, so no backend is needed. Covered are which
 * visit stands for a series, what keeps it from being moved, how the phone's unsent changes are
 * merged in, and what a move contains.
 */
import { expect, test } from 'vitest';
import { aJob } from '../../../tests/support/records';
import { buildSeriesDateMove, combineSeriesCheckRows, findExistingSeries } from './clientSeries';
import type { VisitRow } from '../visits';

const TODAY = '2025-01-06';
const visit = (fields: Partial<VisitRow> = {}): VisitRow => ({
  ...aJob({ frequency: 'Weekly', client_id: 'ada' }),
  ...fields,
});

const atHome = (service: string) => ({ service, propertyId: null });

test('a series is found by its next open visit of the service at the address', () => {
  // The first four rows drop out: a past day, archived, skipped, and a frequency that isn't
  // recognized. "b" and "c" share the earliest day for mowing, so the id decides. "b" wins
  // although it is monthly, as the frequency plays no part in the match. Without a service "hedge"
  // comes first, on an earlier day.
  const rows = [
    visit({ scheduled_date: '2025-01-05' }),
    visit({ archived: true }),
    visit({ status: 'skipped' }),
    visit({ frequency: 'Often' }),
    visit({ id: 'hedge', service_type: 'Hedging' }),
    visit({ id: 'shop', property_id: 'shop' }),
    visit({ id: 'a', scheduled_date: '2025-01-14' }),
    visit({ id: 'c', scheduled_date: '2025-01-07' }),
    visit({ id: 'b', scheduled_date: '2025-01-07', frequency: 'Monthly' }),
  ] as const;
  expect(findExistingSeries(rows, atHome(' LAWN mowing'), TODAY)).toMatchObject({
    visit: { id: 'b' },
    movable: true,
  });
  expect(findExistingSeries(rows, atHome(''), TODAY)?.visit.id).toBe('hedge');
  expect(findExistingSeries(rows, atHome('Gutters'), TODAY)).toBeNull();
  const atShop = { service: 'Lawn mowing', propertyId: 'shop' };
  expect(findExistingSeries(rows, atShop, TODAY)?.visit.id).toBe('shop');
});

/**
 * The price is compared in dollars with the visit's 60: 6000 cents cover it, 5999 give 59.99 and
 * don't, and null counts as 0. The odd capitals show that services are matched by their key.
 */
const balance = (price_per_visit_cents: number | null) => [
  { service_type: 'lawn Mowing', price_per_visit_cents },
];

// Several rows have two reasons at once, which fixes the order: a season comes before a bill, and
// a bill before an unsent booking.
test.each([
  ['a season before all else', { seasonal_plan_id: 's', invoice_id: 'i' }, [], 'seasonal'],
  ['billed with other work', { bill_to_invoice_id: 'i', status: 'pending_sync' }, [], 'prepaid'],
  ['a failed payment', { payment_status: 'failed' }, [], 'prepaid'],
  ['a balance at its price', {}, balance(6000), 'prepaid'],
  ['a balance a cent below', {}, balance(5999), 'ordinary'],
  ['a balance without a price', {}, balance(null), 'ordinary'],
  ['booked offline', { status: 'pending_sync', payment_status: undefined }, [], 'local'],
  ['changed offline', { id: 'changed' }, [], 'local'],
] as const)('what holds a series: %s', (_case, fields, prepaid, reason) => {
  const work = atHome('Lawn mowing');
  const found = findExistingSeries([visit(fields)], work, TODAY, prepaid, new Set(['changed']));
  expect(found).toMatchObject({ reason, movable: reason === 'ordinary' });
});

test("the phone's unsent changes of the client's visits replace the backend's rows", () => {
  const own = { user_id: 'sam', client_id: 'ada' };
  // "skipped" and "new" are unsent, and so is "shown", which has no `user_id` and counts as the
  // business's own. "stale" has nothing unsent, so the fetched row is kept. "lee" belongs to
  // another client and "foreign" to another business.
  const cached = [
    { id: 'skipped', ...own, status: 'skipped', _dirty: true },
    { id: 'new', ...own, status: 'pending_sync' },
    { id: 'shown', client_id: 'ada', _dirty: true },
    { id: 'stale', ...own, status: 'completed' },
    { id: 'lee', ...own, client_id: 'lee', _dirty: true },
    { id: 'foreign', ...own, user_id: 'other', _dirty: true },
  ] as const;
  const fetched = [visit({ id: 'skipped' }), visit({ id: 'stale' })];
  expect(combineSeriesCheckRows(fetched, cached, 'sam', 'ada')).toEqual({
    rows: [fetched[1], ...cached.slice(0, 3)],
    localIds: new Set(['skipped', 'new', 'shown']),
  });
});

test('a move needs the whole visit, and gives it a later version even on a slow clock', () => {
  // The visit's version is far ahead of the phone's clock and has half a millisecond. The new one
  // must still be later, so it goes up to .001; cutting it to .000 would make it earlier.
  const move = (fields: Partial<VisitRow>) => buildSeriesDateMove(visit(fields), 'sam', '2025-01-09', 3);
  expect(() => move({ duration_minutes: null })).toThrow("Couldn't check existing visits");
  expect(move({ frequency: '3 Weeks', updated_at: '2099-01-01T00:00:00.000500+00:00' })).toMatchObject({
    updates: { updated_at: '2099-01-01T00:00:00.001Z' },
    reanchor: { frequency: '3 Weekly', originalDate: TODAY, newDate: '2025-01-09' },
  });
});

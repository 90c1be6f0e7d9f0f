/*
 * Checks that a frequency change carried out by the database gives the visits the app planned, and
 * that putting it back restores the earlier ones. Before each test every entry of `KINDS` gets its
 * own client and series, and `clientIds` holds the clients in the same order. The tests load the
 * book, plan, start and process the change, then read the pending visits straight from the
 * database to compare.
 */
import 'fake-indexeddb/auto';
import { beforeEach, expect, test } from 'vitest';
import { isoDayWeekday } from '@/core/businessDay';
import type { Row } from '@/core/database';
import { day, offsetOf, update, visitsOf } from '../../../supabase/tests/visits';
import { signInApp } from '../../../tests/support/app';
import { freshBackend } from '../../../tests/support/backend';
import { people } from '../../../tests/support/people';
import { aClient, aJob } from '../../../tests/support/records';
import { findDayOffBookings, moveDayOffBookings, prepareDayOffMoves } from '../move/dayOff';
import { loadBook, newRequestId, processChange, putBack, startChange, submitItems } from './frequencyData';
import { planChange } from './planChange';

const backend = freshBackend();
const { owner, crew, office } = people;
const hedge = { description: 'Hedge', price: 20, every_n_visits: 3, start_at_visit: 3 };

/** Series that the app and the database could plan differently. `next` changes only the next visit. */
const KINDS: [series: Partial<Row<'jobs'>>, next?: Partial<Row<'jobs'>>][] = [
  [{ frequency: 'Fortnightly' }],
  [{ frequency: 'Quarterly' }],
  [{ frequency: '3 Weekly' }, { scheduled_date: day(2) }],
  [
    { frequency: '3 Weekly', helper_id: office.id },
    { assigned_to: crew.id, helper_id: null },
  ],
  [{ frequency: 'Fortnightly', end_after_visits: 4 }],
  [{ frequency: 'Fortnightly', end_on_date: day(45) }],
  [{ frequency: '6 Weekly', recurring_items: { base: { price: 60, duration_minutes: 45 }, items: [hedge] } }],
  [{ frequency: 'Fortnightly', status: 'pending', scheduled_date: day(0) }],
];

let clientIds: string[];
const openVisits = async (clientId: string) =>
  (await visitsOf(backend.regions.AU.db, clientId)).filter(({ status }) => status === 'pending');
/**
 * The change and its undoing both write to these rows, so `updated_at` is blanked to let the
 * snapshots before and after compare equal.
 */
const allVisits = async () =>
  (await Promise.all(clientIds.map(openVisits))).flat().map((visit) => ({ ...visit, updated_at: null }));

beforeEach(async () => {
  await signInApp(backend, 'owner');
  // Series left from an earlier test would add items to the plan, which is expected to have
  // exactly one per kind.
  await backend.regions.AU.db.query('update jobs set archived = true where not archived');
  const clients = KINDS.map((_, place) => aClient({ name: `Client ${place}` }));
  clientIds = clients.map(({ id }) => id);
  await backend.insert('clients', clients);
  const app = await backend.clientFor('owner');
  for (const [place, [series, next]] of KINDS.entries()) {
    // The fields of the series are spread last and win: the last kind starts as a pending visit on
    // `day(0)`, the others as a visit completed on `day(-3)` whose pending follow-up is looked up
    // next.
    const done = { status: 'completed', scheduled_date: day(-3), assigned_to: owner.id } as const;
    await backend.insert('jobs', [aJob({ client_id: clientIds[place]!, ...done, ...series })]);
    const [head] = await openVisits(clientIds[place]!);
    if (next) await app.from('jobs').update(next).eq('id', head!.id).throwOnError();
  }
});

test.each([
  ['Weekly', 'fit'],
  ['Monthly (4w)', 'fit'],
  ['Bi-Monthly (8w)', 'keep'],
] as const)('%s, %s: the visits are those of the plan, until they are put back', async (target, rule) => {
  const before = await allVisits();
  const book = await loadBook();
  const plan = planChange(book, book.candidates, target, rule, book.business_id);
  expect(plan.items).toHaveLength(KINDS.length);

  const { change_id } = await startChange(newRequestId(), target, rule, submitItems(plan));
  expect(await processChange(change_id!)).toMatchObject({ status: 'finished', changed: KINDS.length });
  for (const { candidate, dates, people: workers } of plan.items) {
    // `slice(7)` cuts off "Client " and leaves the place: "Client 3" gives 3, the index of its id
    // in `clientIds`.
    const visits = await openVisits(clientIds[Number(candidate.client_name!.slice(7))]!);
    // The plan's dates are compared up to `day(56)`; visits the database holds beyond that are
    // left out.
    const planned = visits.filter((visit) => visit.scheduled_date! <= day(56));
    // Workers and helpers go into one list without nulls, and the set drops repeats but keeps the
    // order of first appearance, which must match the plan's.
    const crews = planned.flatMap((visit) => [visit.assigned_to, visit.helper_id]).filter(Boolean);
    expect([planned.map((visit) => visit.scheduled_date), [...new Set(crews)]]).toEqual([dates, workers]);
  }

  expect(await putBack(change_id!)).toMatchObject({ put_back: KINDS.length, left_to_try: 0 });
  expect(await allVisits()).toEqual(before);
});

test('a series whose weekday was switched off stays off it, and off a day that was skipped', async () => {
  // The fortnightly series was completed on day -3, so its visits fall on days 11, 25, 39 and 53,
  // which share one weekday. Switching that weekday off affects them all.
  const off = isoDayWeekday(day(11));
  const week = Array.from({ length: 7 }, (_, day_of_week) => ({
    day_of_week,
    is_active: day_of_week !== off,
  }));
  await backend.insert(
    'user_schedules',
    week.map((row) => ({ user_id: owner.id, ...row })),
  );
  const bookings = await findDayOffBookings(owner.id, new Set([off]));
  const workdays = new Set(week.filter((row) => row.is_active).map((row) => row.day_of_week));
  await moveDayOffBookings(owner.id, await prepareDayOffMoves(owner.id, bookings, workdays, new Map()));
  const days = async () => (await openVisits(clientIds[0]!)).map((visit) => offsetOf(visit.scheduled_date!));
  // Each visit moved one day on, from 11 to 12, 25 to 26, 39 to 40 and 53 to 54.
  expect(await days()).toEqual([12, 26, 40, 54]);
  const app = await backend.clientFor('owner');
  // Skips the visit on day 12, so that the weekly plan has a day it must not book again.
  await update(app, (await openVisits(clientIds[0]!))[0]!, { status: 'skipped' });

  const book = await loadBook();
  const fortnightly = book.candidates.filter((series) => series.client_name === 'Client 0');
  const plan = planChange(book, fortnightly, 'Weekly', 'fit', owner.id);
  const { change_id } = await startChange(newRequestId(), 'Weekly', 'fit', submitItems(plan));
  await processChange(change_id!);
  // Weekly visits go on from day 19 on the moved weekday. Day 12 stays free because it was
  // skipped, and days such as 18 and 25 because their weekday is off.
  expect(await days()).toEqual([19, 26, 33, 40, 47, 54]);
});

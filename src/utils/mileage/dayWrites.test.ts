import { describe, expect, test } from 'vitest';
import { drivenOn as date, planOf } from '../../../tests/support/drives.ts';
import { aTrip } from '../../../tests/support/records.ts';
import {
  duplicatesAutoLeg,
  planDayWrites,
  staleTripIds,
  supersededTripIds,
  tripRow,
  unplannedRecorderTripIds,
  unstaleTripIds,
} from './dayWrites';
import { priceLegs } from './pricing';
import type { MileageTrip } from './records';

const at = (time: string) => `${date}T${time}:00.000Z`;
const legs = planOf('a', 'b');

const scope = { businessId: 'dee', driverId: 'dee', date, vehicleId: 'ute' };
const rowsOf = (plan: typeof legs) =>
  priceLegs(plan, date, Object.fromEntries(plan.map(({ key }) => [key, 12.5]))).map((leg) =>
    tripRow(scope, leg),
  );
const rows = rowsOf(legs);
/** As they were written before */
const stored = (fields: Partial<MileageTrip> = {}, plan = legs) =>
  rowsOf(plan).map((row) => aTrip({ ...row, ...fields }));

const nextDay = { keepRecorderRows: false, asOf: '2026-10-05' };
const weekLater = { keepRecorderRows: false, asOf: '2026-10-11' };
const nothing = { inserts: [], updates: [], deletes: [] };

test('a long label is cut between its characters', () => {
  const label = `${'x'.repeat(299)}🌿🌿`;
  const [leg] = priceLegs([{ ...legs[1]!, to: { ...legs[1]!.to, label } }], date, {});
  expect(tripRow(scope, leg!).to_label).toBe(`${'x'.repeat(299)}🌿`);
});

describe('writing a day', () => {
  test('adds, changes and removes only what differs', () => {
    const [first, second] = stored();
    const gone = aTrip({ trip_date: date, auto_key: 'gone' });
    const existing = [first!, { ...second!, miles_counted: 11, to_label: 'Old name' }, gone];
    expect(planDayWrites(rows, existing, nextDay)).toEqual({
      inserts: [rows[2]],
      updates: [{ id: second!.id, patch: { miles_counted: 12.5, to_label: 'Client b' } }],
      deletes: [gone.id],
    });
  });

  test('an unchanged day has nothing to write, however the database spells its values', () => {
    const label = 'Lot T12: shed';
    const planned = rows.map((row) => ({ ...row, started_at: at('09:00'), from_label: label }));
    const existing = planned.map((row) =>
      aTrip({
        ...row,
        started_at: `${date}T19:00:00+10:00`,
        miles_counted: '12.50' as unknown as number,
      }),
    );
    expect(planDayWrites(planned, existing, nextDay)).toEqual(nothing);
  });

  const changed = { miles_counted: 3, miles_lookup: 3 };
  test.each<[string, Partial<MileageTrip>, typeof nextDay]>([
    ['what somebody confirmed', { confirmed_at: at('12:00') }, nextDay],
    ['what was confirmed once', { ever_confirmed_at: at('12:00') }, nextDay],
    ['what somebody edited', { edited: true }, nextDay],
    ['what counts by its age', { classification: 'business' }, weekLater],
    ["another phone's recordings", { miles_recorded: 3 }, { ...nextDay, keepRecorderRows: true }],
  ])('leaves %s', (_case, fields, options) => {
    const existing = stored({ ...changed, ...fields });
    expect(planDayWrites(rows, existing, options)).toEqual(nothing);
    expect(planDayWrites([], existing, options)).toEqual(nothing);
    expect(planDayWrites(rows, stored(changed), nextDay).updates).toHaveLength(3);
  });

  test('a drive that was added by hand before is not added again', () => {
    const byHand = aTrip({ source: 'manual', from_label: ' client  B, 2 Oak Road', to_label: 'home' });
    expect(planDayWrites(rows, [byHand], nextDay).inserts).toEqual(rows.slice(0, 2));
    const twice = [rows[2]!, { ...rows[2]!, auto_key: 'again' }];
    expect(planDayWrites(twice, [byHand], nextDay).inserts).toEqual([twice[1]]);
    // One that is stored already stays
    expect(planDayWrites(rows, [...stored(), byHand], nextDay)).toEqual(nothing);
  });
});

test('a drive that is there already is not to be added by hand', () => {
  const draft = { date, fromLabel: ' CLIENT a ', toLabel: 'client   B' };
  expect(duplicatesAutoLeg(draft, stored())).toBe(true);
  expect(duplicatesAutoLeg({ ...draft, toLabel: 'Client B, 2 Oak Road' }, stored())).toBe(true);
  expect(duplicatesAutoLeg({ ...draft, date: '2026-10-05' }, stored())).toBe(false);
  expect(duplicatesAutoLeg({ ...draft, toLabel: 'Client c' }, stored())).toBe(false);
  expect(duplicatesAutoLeg(draft, stored({ source: 'manual' }))).toBe(false);
});

describe('trips that the day no longer has', () => {
  const confirmed = { confirmed_at: at('12:00') };
  /** From a to b */
  const trip = (fields: Partial<MileageTrip> = {}) => stored(fields)[1]!;

  test.each<[string, MileageTrip, string[], boolean]>([
    ['a job has left the day', trip(confirmed), ['a'], true],
    ['both jobs are still there', trip(confirmed), ['a', 'b'], false],
    ['nobody confirmed it: it is simply removed', trip(), ['a'], false],
    ['it counts by its age', trip({ trip_date: '2026-09-01' }), ['a'], true],
    ['the user has kept it', trip({ ...confirmed, kept_at: at('13:00') }), ['a'], false],
  ])('stale: %s', (_case, row, jobIds, isStale) => {
    expect(staleTripIds([row], new Set(jobIds), nextDay.asOf)).toEqual(isStale ? [row.id] : []);
  });

  test.each<[string, MileageTrip, string[], boolean]>([
    ['another job was worked in between', trip(confirmed), ['a', 'c', 'b'], true],
    ['its second job was skipped', trip(confirmed), ['a', 'd'], false],
    ['the two jobs were worked the other way round', trip(confirmed), ['b', 'a'], false],
    ['it is still planned', trip(confirmed), ['a', 'b'], false],
    ['it counts by its age alone', trip({ trip_date: '2026-09-01' }), ['a', 'd'], true],
    ['it is new, so it is simply removed', trip(), ['a', 'd'], false],
    ['the user has kept it', trip({ ...confirmed, kept_at: at('13:00') }), ['a', 'c', 'b'], false],
  ])('replaced: %s', (_case, row, jobIds, isReplaced) => {
    expect(supersededTripIds([row], planOf(...jobIds), nextDay.asOf)).toEqual(isReplaced ? [row.id] : []);
  });

  test('recorded ones that nobody confirmed', () => {
    const recorded = trip({ miles_recorded: 9 });
    const others = [
      trip(),
      trip({ miles_recorded: 9, ...confirmed }),
      trip({ miles_recorded: 9, stale: true }),
    ];
    expect(unplannedRecorderTripIds([recorded, ...others], planOf('a', 'd'))).toEqual([recorded.id]);
    expect(unplannedRecorderTripIds([recorded], legs)).toEqual([]);
  });

  test('come back with their drive, unless the user has kept them', () => {
    const stale = trip({ stale: true });
    const all = [stale, trip(), trip({ stale: true, kept_at: at('13:00') })];
    expect(unstaleTripIds(all, legs)).toEqual([stale.id]);
    expect(unstaleTripIds(all, planOf('a', 'd'))).toEqual([]);
  });
});

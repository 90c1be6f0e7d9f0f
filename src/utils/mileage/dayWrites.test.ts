import { describe, expect, test } from 'vitest';
import { drivenOn as date, planOf } from '../../../tests/support/drives.ts';
import { aTrip } from '../../../tests/support/records.ts';
import { duplicatesAutoLeg, planDayWrites, tripRow, unplannedTrips, unstaleTripIds } from './dayWrites';
import { priceLegs } from './countedMiles';
import type { MileageTrip } from './records';

const at = (time: string) => `${date}T${time}:00.000Z`;
const legs = planOf('a', 'b');

const scope = { businessId: 'dee', driverId: 'dee', date, vehicleId: 'ute' };
const rowsOf = (plan: typeof legs) =>
  priceLegs(plan, date, Object.fromEntries(plan.map(({ key }) => [key, 12.5]))).map((leg) =>
    tripRow(scope, leg),
  );
const rows = rowsOf(legs);
/** The trips that an earlier rebuild has written */
const stored = (fields: Partial<MileageTrip> = {}, plan = legs) =>
  rowsOf(plan).map((row) => aTrip({ ...row, ...fields }));

const nextDay = { keepRecorderRows: false, asOf: '2026-10-05' };
const weekLater = { keepRecorderRows: false, asOf: '2026-10-11' };
const nothing = { inserts: [], updates: [] };

test('a long label is cut between its characters', () => {
  const label = `${'x'.repeat(299)}🌿🌿`;
  const [leg] = priceLegs([{ ...legs[1]!, to: { ...legs[1]!.to, label } }], date, {});
  expect(tripRow(scope, leg!).to_label).toBe(`${'x'.repeat(299)}🌿`);
});

describe('writing a day', () => {
  test('adds and changes only what differs', () => {
    const [first, second] = stored();
    const existing = [first!, { ...second!, miles_counted: 11, to_label: 'Old name' }];
    expect(planDayWrites(rows, existing, nextDay)).toEqual({
      inserts: [rows[2]],
      updates: [{ id: second!.id, patch: { miles_counted: 12.5, to_label: 'Client b' } }],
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
    expect(planDayWrites(rows, stored(changed), nextDay).updates).toHaveLength(3);
  });

  test('a drive that was added by hand before is not added again', () => {
    const byHand = aTrip({ source: 'manual', from_label: ' client  B, 2 Oak Road', to_label: 'home' });
    expect(planDayWrites(rows, [byHand], nextDay).inserts).toEqual(rows.slice(0, 2));
    const twice = [rows[2]!, { ...rows[2]!, auto_key: 'again' }];
    expect(planDayWrites(twice, [byHand], nextDay).inserts).toEqual([twice[1]]);
    // A drive that is stored already stays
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

  const old = { trip_date: '2026-09-01' };
  const kept = { ...confirmed, kept_at: at('13:00') };
  const recorded = { miles_recorded: 9 };

  // The day has the jobs a, b, c and d, but not `left`.
  test.each<
    [string, Partial<MileageTrip>, worked: string, becomes: 'gone' | 'retired' | null, left?: string]
  >([
    ['nobody touched it', {}, 'ad', 'gone'],
    ['nobody touched it, and its job has left the day', {}, 'ad', 'gone', 'b'],
    ['it counted, and other drives replace it', old, 'acb', 'gone'],
    ['it counted, and was outdated before they did', { ...old, stale: true }, 'acb', 'gone'],
    ['it counted, and its job was skipped', old, 'ad', 'gone'],
    ['it counted, and its job has left the day', old, 'ad', 'retired', 'b'],
    ['it counted, and nothing else was driven', old, '', 'retired'],
    ['it was confirmed, and another job was worked in between', confirmed, 'acb', 'retired'],
    ['it was confirmed, and its job has left the day', confirmed, 'ad', 'retired', 'b'],
    ['it was confirmed, and its second job was skipped', confirmed, 'ad', null],
    ['it was confirmed, and driven the other way round', confirmed, 'ba', 'retired'],
    ['it is still planned', old, 'ab', null],
    ['the user has kept it', kept, 'acb', null, 'b'],
    ['this phone recorded it', recorded, 'ad', 'gone'],
  ])('%s', (_case, fields, worked, becomes, left) => {
    const row = trip(fields);
    const jobIds = new Set(Array.from('abcd').filter((id) => id !== left));
    const { gone, retired } = unplannedTrips([row], {
      ...nextDay,
      legs: planOf(...worked.split('')),
      jobIds,
    });
    expect({ gone, retired }).toEqual({ gone: [], retired: [], ...(becomes && { [becomes]: [row] }) });
  });

  test('what another phone recorded stays for a look', () => {
    const day = { ...nextDay, keepRecorderRows: true, legs: planOf('a', 'd'), jobIds: new Set('abd') };
    const [row, outdated] = [trip(recorded), trip({ ...recorded, stale: true })];
    expect(unplannedTrips([row, outdated], day)).toEqual({ gone: [], retired: [row] });
  });

  test('come back with their drive, unless the user has kept them', () => {
    const stale = trip({ stale: true });
    const all = [stale, trip(), trip({ stale: true, kept_at: at('13:00') })];
    expect(unstaleTripIds(all, legs)).toEqual([stale.id]);
    expect(unstaleTripIds(all, planOf('a', 'd'))).toEqual([]);
  });
});

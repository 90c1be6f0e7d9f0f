import 'fake-indexeddb/auto';
import { expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { mileageLog } from '../../../tests/support/mileageLog.ts';
import { people } from '../../../tests/support/people.ts';
import { aTrip } from '../../../tests/support/records.ts';
import { loadMileageContext } from './context';
import {
  crewHasTrips,
  loadMileageSummary,
  loadNeedsYou,
  loadTripMarks,
  loadTrips,
  loadYearTrips,
  searchTrips,
} from './tripData';
import { loadAllVehicles } from './vehicleData';

const backend = freshBackend();
const log = mileageLog(backend);
const { owner, crew, stranger } = people;
const day = '2025-01-06';
const today = '2025-01-07';

test('owner and office read the whole log, and crew what they drove', async () => {
  const [own, theirs] = [
    aTrip({ purpose: '50% off_cuts' }),
    aTrip({ driver_id: crew.id, purpose: '500 offcuts' }),
  ];
  await backend.insert('mileage_trips', [
    own,
    theirs,
    aTrip({ user_id: stranger.id, purpose: '50% off_cuts' }),
  ]);
  const read = async () => {
    const ctx = await loadMileageContext();
    const lists = await Promise.all([
      loadTrips(ctx, day, day),
      loadTripMarks(ctx, day, day),
      searchTrips(ctx, 'offcuts').then(({ rows }) => rows),
      searchTrips(ctx, '0% off_').then(({ rows }) => rows),
      loadYearTrips(ctx, 2024),
      loadAllVehicles(ctx),
    ]);
    return { trips: lists.map((list) => list.length), hasSummary: !!(await loadMileageSummary(day, day)) };
  };
  const whole = { trips: [2, 2, 1, 1, 2, 1], hasSummary: true };
  expect(await read()).toEqual(whole);
  await log.signIn('office');
  expect(await read()).toEqual(whole);
  expect(await crewHasTrips()).toBe(false);
  await log.signIn('crew');
  expect(await read()).toEqual({ trips: [1, 1, 1, 0, 0, 0], hasSummary: false });
  expect(await crewHasTrips()).toBe(true);
  backend.faults.next({ path: '/rest/v1/mileage_trips' }, { status: 500 });
  expect(await crewHasTrips()).toBe(false);
});

test('the context tells of the business, also while the rates are out of reach', async () => {
  backend.faults.next({ path: '/rest/v1/mileage_rates' }, { status: 500 });
  const ctx = await loadMileageContext();
  expect(ctx).toMatchObject({
    businessId: owner.id,
    userId: owner.id,
    role: 'owner',
    country: 'AU',
    tz: 'Australia/Brisbane',
    start: { point: { lat: -27, lng: 153 }, label: '5 Home Road' },
    rates: [],
    settings: { started_on: '2025-01-01' },
    vehicles: [{ name: 'Ute' }],
  });
  await log.sql('update profiles set home_lng = null');
  await log.signIn('crew');
  const theirs = await loadMileageContext();
  expect(theirs).toMatchObject({
    businessId: owner.id,
    role: 'crew',
    start: null,
    settings: null,
    vehicles: [],
  });
  expect(new Set(theirs.rates.map(({ country }) => country))).toEqual(new Set(['AU']));
});

test('a calendar gets the marks of more days than one answer holds', async () => {
  await log.sql(
    `insert into mileage_trips (user_id, trip_date, source, purpose, classification, method, from_kind, from_label, to_kind, to_label)
       select $1, '2025-01-06', 'auto', '', 'business', 'lookup', '', '', '', '' from generate_series(1, 1001)`,
    owner.id,
  );
  expect(await loadTripMarks(await loadMileageContext(), day, day)).toHaveLength(1001);
});

test('what waits for a look is not crowded out by what counts or never will', async () => {
  const flagged = { recorded_flag: 'under', method: 'lookup' } as const;
  const commuting = { missed_fence: true, classification: 'commuting' } as const;
  const held = aTrip({ trip_date: '2025-01-01', recorded_flag: 'under', method: 'recorded' });
  const withoutDistance = aTrip({ trip_date: '2025-01-01', ...commuting, miles_counted: null });
  await backend.insert('mileage_trips', [
    ...Array.from({ length: 200 }, () => aTrip(flagged)),
    ...Array.from({ length: 200 }, () => aTrip(commuting)),
    ...Array.from({ length: 200 }, () => aTrip({ driver_id: crew.id, missed_fence: true })),
    held,
    withoutDistance,
    aTrip({ trip_date: '2022-01-06', missed_fence: true }),
    aTrip({ missed_fence: true, stale: true }),
    aTrip({ missed_fence: true, confirmed_at: '2025-01-06T08:00:00Z' }),
  ]);
  const { rows, capped } = await loadNeedsYou(await loadMileageContext(), today);
  expect([new Set(rows.map(({ id }) => id)), capped]).toEqual([
    new Set([held.id, withoutDistance.id]),
    false,
  ]);
});

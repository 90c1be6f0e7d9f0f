/*
 * Follows road distances from the plan of a day to the server's answer. Stored distances are
 * matched to planned drives, the remaining drives are joined into runs, and the runs are packed
 * into requests of limited size. Those steps are pure and are checked on a straight line of places
 * 1 km apart. The request itself goes to a test backend, which can be told to give faulty answers.
 */
import 'fake-indexeddb/auto';
import { beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { logger } from '@/core/logging/logger';
import { signInApp } from '../../../tests/support/app.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { aTrip } from '../../../tests/support/records.ts';
import { home, kmNorth } from '../../../tests/support/runs.ts';
import { planDayLegs } from './dayPlan';
import {
  fetchMileageLegs,
  type LookupRun,
  lookupRuns,
  MAX_POINTS,
  metresToMiles,
  packRuns,
  reusableLookupMeta,
  reusableLookups,
} from './roadLegs';

/** Home, jobs a to d at 1 to 4 km, and home again. The job `unknown` has no position. */
const legsOfDay = (unknown = '') =>
  planDayLegs({
    driverId: 'dee',
    date: '2026-10-04',
    tz: 'Australia/Sydney',
    start: { point: home, label: 'Home' },
    useStart: true,
    jobs: ['a', 'b', 'c', 'd'].map((id, index) => ({
      id,
      status: 'completed',
      sort_order: index,
      created_at: null,
      scheduled_time: null,
      duration_minutes: null,
      ...(id === unknown ? { lat: null, lng: null } : kmNorth(index + 1)),
      label: id,
      purpose: 'Mowing',
    })),
    visits: {},
    homeOffice: null,
    dayOver: true,
  });

describe('a stored distance', () => {
  // The second drive, from a to b. The first leads from home to a.
  const leg = legsOfDay()[1]!;
  const [from, to] = [kmNorth(1), kmNorth(2)];
  const stored = {
    auto_key: leg.key,
    miles_lookup: 1.25,
    lookup_source: 'ors',
    lookup_fetched_at: '2026-10-04T08:00:00+00:00',
    from_lat: from.lat + 0.000001,
    from_lng: from.lng,
    to_lat: to.lat,
    to_lng: to.lng,
  };

  test('is used again, with its source', () => {
    const rows = [aTrip(stored)];
    expect(reusableLookups([leg], rows)).toEqual({ [leg.key]: 1.25 });
    expect(reusableLookupMeta([leg], rows)).toEqual({
      [leg.key]: { source: 'ors', fetchedAt: stored.lookup_fetched_at, dataDate: null },
    });
  });

  // Each case changes one field of a row that would otherwise be used again, so each condition is
  // shown to be enough on its own to reject it.
  test.each([
    ['a place that has moved', { to_lng: to.lng + 0.0001 }],
    ['a source that may not be kept', { lookup_source: null }],
    ['another drive', { auto_key: 'dee:2026-10-04:a>c' }],
    ['no distance', { miles_lookup: null }],
  ])('is not: %s', (_case, fields) => {
    expect(reusableLookups([leg], [aTrip({ ...stored, ...fields })])).toEqual({});
  });
});

test('drives that follow one another are one run', () => {
  // Asks for all drives except the one whose key ends with `known`, as if its distance were
  // already stored.
  const runs = (legs: ReturnType<typeof legsOfDay>, known?: string) =>
    lookupRuns(legs, new Set(legs.flatMap(({ key }) => (known && key.endsWith(known) ? [] : [key]))));
  const whole = legsOfDay();
  // Five drives need only six points, because each drive begins where the one before it ended.
  expect(runs(whole)).toEqual([
    { keys: whole.map(({ key }) => key), points: [home, ...[1, 2, 3, 4].map(kmNorth), home] },
  ]);
  // Leaving out a>b must split the run. Otherwise the points 1 km and 2 km would stay neighbours,
  // and the server would be asked for that road again.
  expect(runs(whole, 'a>b').map(({ points }) => points)).toEqual([
    [home, kmNorth(1)],
    [kmNorth(2), kmNorth(3), kmNorth(4), home],
  ]);
  // Without a position for b, neither the drive to it nor the one from it can be looked up. The
  // runs must not close the gap with a road from a to c, which nobody drove.
  expect(runs(legsOfDay('b')).map(({ points }) => points)).toEqual([
    [home, kmNorth(1)],
    [kmNorth(3), kmNorth(4), home],
  ]);
});

// A run of n drives takes n + 1 points. After 30 drives, 31 of the 50 points are used, so 18
// drives with 19 points still fit, and 12 are left for the next request. After 48 drives one point
// is free, which can't hold a drive, so the next run starts a new request.
test.each([
  [
    [30, 30],
    [48, 12],
    [50, 13],
  ],
  [[120], [49, 49, 22], [50, 50, 23]],
  [
    [48, 3],
    [48, 3],
    [49, 4],
  ],
])('runs of %j drives go into requests of %j', (lengths, slots, points) => {
  const runs = lengths.map((length, run): LookupRun => ({
    keys: Array.from({ length }, (_, leg) => `${run}:${leg}`),
    points: Array.from({ length: length + 1 }, (_, km) => ({ lat: run, lng: km })),
  }));
  const batches = packRuns(runs, MAX_POINTS);
  expect(batches.map((batch) => batch.slots.length)).toEqual(slots);
  expect(batches.map((batch) => batch.points.length)).toEqual(points);

  // Reads each drive's two ends back through its slot. Every drive must be asked for once, in
  // order, and with its own ends, also where a run is cut and the point at the cut goes into both
  // requests.
  const asked = batches.flatMap((batch) =>
    batch.slots.map(({ run, key, leg }) => ({ run, key, ends: batch.points.slice(leg, leg + 2) })),
  );
  expect(asked).toEqual(
    runs.flatMap(({ keys, points: ofRun }, run) =>
      keys.map((key, leg) => ({ run, key, ends: ofRun.slice(leg, leg + 2) })),
    ),
  );
});

describe('the server', () => {
  const backend = freshBackend();
  const ROADS = { path: '/functions/v1/mileage-distances', method: 'POST' };
  const points = (count: number) => Array.from({ length: count }, (_, km) => kmNorth(km));
  const events: string[] = [];

  beforeAll(() => signInApp(backend, 'owner'));
  beforeEach(() => {
    backend.faults.reset();
    // Emptied in place, because the mock below and the tests share this one array.
    events.length = 0;
    vi.spyOn(logger, 'logEvent').mockImplementation((name) => void events.push(name));
  });

  test('says how far it is from point to point', async () => {
    const known = {
      metres: expect.closeTo(1000, -1),
      provider: 'geoapify',
      mapDataDate: null,
      fetchedAt: expect.any(String),
    };
    expect(await fetchMileageLegs(points(3))).toEqual({
      legs: [known, known],
      attribution: expect.stringContaining('OpenStreetMap'),
    });
  });

  // One point makes no drive, and 51 is one more than `MAX_POINTS`. Both are refused before a
  // request is made.
  test.each([1, 51])('is not asked about %i points', async (count) => {
    expect(await fetchMileageLegs(points(count))).toBeNull();
    expect(backend.faults.requests(ROADS)).toEqual([]);
  });

  const sound = { metres: 1000, provider: 'ors', map_data_date: '', fetched_at: '2026-10-04T08:00:00Z' };

  test('may not know some of the roads', async () => {
    // A leg that can't be read becomes an unknown road instead of spoiling the answer. It keeps
    // its place in the list, so the four legs still match the five points.
    const legs = [sound, { ...sound, metres: -1 }, { ...sound, provider: 'other' }, null];
    backend.faults.next(ROADS, { status: 200, body: { success: true, legs } });
    const unknown = { metres: null, provider: null, mapDataDate: null, fetchedAt: null };
    expect(await fetchMileageLegs(points(5))).toEqual({
      legs: [
        { metres: 1000, provider: 'ors', mapDataDate: null, fetchedAt: sound.fetched_at },
        unknown,
        unknown,
        unknown,
      ],
      attribution: null,
    });
  });

  // An answer that can be read but doesn't fit gives null without a log entry: three points need
  // two roads, and `success` must be true. Only an error that is thrown, as by the parsing of the
  // HTML, is logged.
  test.each<[string, number, object | string, string[]]>([
    ['too few roads', 200, { success: true, legs: [sound] }, []],
    ['no success', 200, { success: false, legs: [sound, sound] }, []],
    ['no JSON', 200, '<html>', ['mileage_legs_failed']],
    ['an error', 500, { error: 'Out of order' }, ['mileage_legs_failed']],
  ])('answers %s', async (_case, status, body, logged) => {
    backend.faults.next(ROADS, { status, body }, { times: 3 });
    expect(await fetchMileageLegs(points(3))).toBeNull();
    expect(events).toEqual(logged);
  });
});

// A mile is 1609.344 m. Zero is a valid distance and must not turn into null, while a number given
// as text is refused, not converted.
test.each([
  [1609.344, 1],
  [0, 0],
  [-5, null],
  [Infinity, null],
  ['1609', null],
])('%s metres are %s miles', (metres, miles) => {
  expect(metresToMiles(metres)).toBe(miles);
});

/*
 * Asks for roads and drives between places, and checks both the answers and how often the provider
 * was asked for them. `ask` names a mode and gets one leg for each pair of neighbouring points,
 * while `drivesBetween` names none and gets a table from each point to each other. Found roads are
 * kept in the database, so a test that counts requests needs places which earlier tests haven't
 * looked up, or must reckon with what is known. Requests and planned failures are recorded in
 * `backend.faults`, which is reset before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import type { PersonName } from '../../../tests/support/people.ts';
import { handler } from './handler.ts';

const backend = freshBackend();
beforeEach(() => backend.faults.reset());

const [home, park, shop] = [
  { lat: -27.47, lng: 153.02 },
  { lat: -27.48, lng: 153.05 },
  { lat: -27.5, lng: 153 },
];
const ROADS = { path: '/roads/v1/routing' };
const MATRIX = { path: '/roads/v1/routematrix' };
/** Without requests that were refused for coming too soon */
const timesAsked = (path = ROADS) =>
  backend.faults.requests(path).filter(({ status }) => status !== 429).length;

interface Question {
  points: object[];
  mode?: string;
  who?: PersonName | 'nobody';
}
/**
 * A question that leaves out `mode` still asks for geometry here. Only `drivesBetween` sends a
 * body without a mode, which makes the handler answer with the table.
 */
const ask = ({ points, mode = 'geometry', who = 'crew' }: Question) => invoke(who, { points, mode });
const drivesBetween = (...points: object[]) => invoke('crew', { points });

const invoke = (who: PersonName | 'nobody', body: object) =>
  callFunction(backend, who, 'road-distances', body);

test('the roads of a run are looked up once, with one question', async () => {
  // The park comes twice in a row, so the second leg leads nowhere. It keeps its place in the
  // answer as an empty line, which is why both its ends are undefined.
  const points = [home, park, park, shop, home];
  const answer = await ask({ points });
  expect(answer).toMatchObject({ success: true, enabled: true });
  expect(answer.legs.map((leg: object[]) => [leg[0], leg.at(-1)])).toEqual([
    [home, park],
    [undefined, undefined],
    [park, shop],
    [shop, home],
  ]);
  expect(timesAsked()).toBe(1);

  // A colleague in the same business gets the kept roads without a new request. Once they are 91
  // days old, they are looked up again.
  expect(await ask({ points, who: 'office' })).toEqual(answer);
  expect(timesAsked()).toBe(1);
  await backend.regions.AU.db.query(`update road_legs set fetched_at = now() - interval '91 days'`);
  expect(await ask({ points })).toEqual(answer);
  expect(timesAsked()).toBe(2);

  // Businesses don't share known roads, or one could find out where another works.
  expect(await ask({ points, who: 'stranger' })).toEqual(answer);
  expect(timesAsked()).toBe(3);
});

test('one question also does where known roads lie between new ones, and where one is driven twice', async () => {
  await ask({ points: [home, park] });
  // Forgets the request that made the road from home to the park known, so that the count below
  // covers just the long run.
  backend.faults.reset();
  const [mill, farm] = [
    { lat: -27.6, lng: 153 },
    { lat: -27.7, lng: 153.1 },
  ];
  // Eight legs, of which home to park is known, and farm to mill and mill to home are each driven
  // twice. The known road sits between new ones, yet must not split the question in two.
  const points = [mill, home, park, farm, mill, farm, mill, home, shop];
  const { legs } = await ask({ points });
  expect(legs.map((leg: object[]) => [leg[0], leg.at(-1)])).toEqual(
    points.slice(1).map((to, index) => [points[index], to]),
  );
  expect(timesAsked()).toBe(1);
});

test('a place that no road reaches leaves the others their roads', async () => {
  const island = { lat: -27.4, lng: 153.4 };
  // The provider refuses the run, its first half, and each of the two roads in it.
  backend.faults.next(ROADS, { status: 400 }, { times: 4 });
  // Of the three roads, the first two touch the island. After the four refusals, the next request
  // is answered, which gives the last road its line.
  const { legs } = await ask({ points: [home, island, home, { lat: -27.3, lng: 153 }] });
  expect(legs.map((leg: object[]) => leg.length > 1)).toEqual([false, false, true]);
});

test.each([0, -4072])('a road of %i metres to a place far off is not known, nor kept', async (distance) => {
  const line = { coordinates: [[[0, 0]]] };
  const body = { features: [{ properties: { legs: [{ distance, time: 1 }] }, geometry: line }] };
  // Deriving the longitude from `distance` gives each case its own destination, 153 or 152.95928,
  // so neither finds a road that the other has stored.
  const [here, there] = [home, { lat: -27.6, lng: 153 + distance / 100_000 }];
  backend.faults.next(ROADS, { status: 200, body });
  expect((await ask({ points: [here, there], mode: 'legs' })).legs).toEqual([{ metres: null }]);
  // The planned answer is used up, so the same question now gets a real length. Had the bad one
  // been kept, this would be null again. The places are 0.13 degrees of latitude apart, about 14.4
  // km.
  const [{ metres }] = (await ask({ points: [here, there], mode: 'legs' })).legs;
  expect(metres).toBeGreaterThan(14_000);
});

test('the way from each place to each other is looked up once', async () => {
  const [mill, farm, pond] = [20, 20.01, 20.02].map((lat) => ({ lat, lng: 150 }));
  // The mill is given twice, so the table has three rows but only two different places, and thus
  // two pairs: there and back. Between the mill and itself the drive is 0.
  const { durations, distances, meta, success } = await drivesBetween(mill!, farm!, mill!);
  expect(success).toBe(true);
  expect(durations).toEqual([
    [0, 101, 0],
    [101, 0, 101],
    [0, 101, 0],
  ]);
  expect(distances[0]).toEqual([0, 1112, 0]);
  expect(meta).toMatchObject({ known_pairs: 2, fetched_elements: 2, cached_elements: 0, budget_hit: false });

  // Only the new place is looked up, in both directions.
  backend.faults.reset();
  // Three places make 3 × 2 = 6 ordered pairs. The two between mill and farm are known, which
  // leaves four to fetch.
  const wider = await drivesBetween(mill!, farm!, pond!);
  expect(wider.meta).toMatchObject({ known_pairs: 6, fetched_elements: 4, cached_elements: 2 });
  expect(wider.durations.flat().filter((seconds: number) => seconds > 0)).toHaveLength(6);
  expect(await drivesBetween(pond!, mill!)).toMatchObject({ meta: { fetched_elements: 0 } });
  expect(timesAsked(MATRIX)).toBe(2);

  // No road leads to an island.
  const row = [
    { distance: 100, time: 10 },
    { distance: null, time: null },
  ];
  backend.faults.next(MATRIX, { status: 200, body: { sources_to_targets: [row, row] } }, { times: 2 });
  const cut = await drivesBetween({ lat: 5, lng: 5 }, { lat: 6, lng: 6 });
  // Rows are where a drive starts, columns where it ends. The null in the second column makes the
  // way there unknown, while the way back takes 10 seconds. The diagonal is 0, whatever the
  // provider says about it.
  expect(cut.durations).toEqual([
    [0, null],
    [10, 0],
  ]);
});

test('a long day takes more than one request to the provider', async () => {
  const day = Array.from({ length: 33 }, (_, index) => ({ lat: 10, lng: 150 + index / 100 }));
  const { durations, meta } = await drivesBetween(...day);
  // Each of the 33 places leads to 32 others, which makes 1,056 pairs.
  expect(meta.known_pairs).toBe(33 * 32);
  expect(durations.flat()).not.toContain(null);
  expect((await drivesBetween(...day)).meta.cached_elements).toBe(33 * 32);
});

test('when one of these requests fails there is no answer, but what the others found isn’t looked up again', async () => {
  vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  // Fails the second request alone. The places lie at latitude 11, not 10 as in the test before,
  // whose drives are known already.
  backend.faults.next(MATRIX, { status: 503 }, { nth: 2 });
  const day = Array.from({ length: 33 }, (_, index) => ({ lat: 11, lng: 150 + index / 100 }));
  expect(await drivesBetween(...day)).toMatchObject({ success: false });
  const { meta } = await drivesBetween(...day);
  expect(meta.known_pairs).toBe(33 * 32);
  expect(meta.cached_elements).toBeGreaterThan(0);
});

test('a member has only so many new drives a month', async () => {
  const [here, there, elsewhere] = [30, 31, 32].map((lat) => ({ lat, lng: 150 }));
  const known = await drivesBetween(here!, there!);
  // With 299,999 drives used, the two directions of a new pair no longer fit. Neither is looked up
  // then, rather than just one of them.
  await backend.regions.AU.db.query(`update rate_hits set times = 299999 where kind = 'road_drives'`);
  expect(await drivesBetween(here!, elsewhere!)).toMatchObject({
    durations: [
      [0, null],
      [null, 0],
    ],
    meta: { known_pairs: 0, budget_hit: true },
  });
  // Known drives cost nothing, so they are still answered when the month's budget is used up.
  expect(await drivesBetween(here!, there!)).toMatchObject({
    durations: known.durations,
    meta: { budget_hit: false },
  });
});

test('the length of each leg', async () => {
  const { legs } = await ask({ points: [home, home, park], mode: 'legs' });
  // Staying at a place is a leg of 0 metres, not an unknown one, which would be null.
  expect(legs).toEqual([{ metres: 0 }, { metres: 4072 }]);
});

test('while more people ask than the provider takes in a second, all get their roads', async () => {
  // The test before has all but used up the month's drives, which would leave the tables below
  // without answers.
  await backend.regions.AU.db.query('truncate rate_hits');
  // Each run has a longitude of its own, so none can profit from the roads of another. Odd runs
  // ask for the table and even ones for lines, so both kinds of request compete for the same
  // limit.
  const runs = Array.from({ length: 16 }, (_, lng) => [41, 42, 43].map((lat) => ({ lat, lng })));
  const answers = await Promise.all(
    runs.map((points, index) => (index % 2 ? drivesBetween(...points) : ask({ points }))),
  );
  expect(answers.filter(({ success }) => !success)).toEqual([]);
  // Proves that the limit was really reached. Without a 429, the test would pass without having
  // tried anything.
  expect(backend.faults.requests().map(({ status }) => status)).toContain(429);
});

test('a project may have no provider', async () => {
  const { settings, url } = backend.regions.AU;
  const { data } = await (await backend.clientFor('crew')).auth.getSession();
  const answer = async (mode?: string) => {
    // Calls the handler directly, as its second argument is the only way here to hide a single
    // setting. `JSON.stringify` drops an undefined `mode`, so the second call asks for the table.
    const request = new Request(url, {
      method: 'POST',
      headers: { authorization: `Bearer ${data.session!.access_token}` },
      body: JSON.stringify({ points: [home, park], mode }),
    });
    return (await handler(request, (name) => (name === 'ROADS_URL' ? undefined : settings[name]))).json();
  };
  const disabled = { enabled: false, reason: 'disabled' };
  expect(await answer('geometry')).toEqual({ success: true, ...disabled, legs: [] });
  expect(await answer()).toMatchObject({ success: true, meta: disabled });
});

test('a run has no more points than the app draws, and each road both its ends', async () => {
  const line = Array.from({ length: 9001 }, (_, index) => [153, index / 1000]);
  const legs = Array(2).fill({ distance: 1, time: 1 });
  const body = { features: [{ properties: { legs }, geometry: { coordinates: [line, line] } }] };
  backend.faults.next(ROADS, { status: 200, body });
  const answer = await ask({ points: [1, 2, 3].map((lat) => ({ lat, lng: 1 })) });
  // The 6,000 points are shared by two legs, so each keeps 3,000 of its 9,001. The steps are 9000
  // / 2999 long, and the last one lands on index 9000, the end at latitude 9. The provider puts
  // the longitude first.
  expect(answer.legs.map((leg: object[]) => [leg.length, leg[0], leg.at(-1)])).toEqual(
    Array(2).fill([3000, { lat: 0, lng: 153 }, { lat: 9, lng: 153 }]),
  );
});

test.each<[string, Partial<Question>, string]>([
  ['one who left the business', { who: 'switchedOff' }, 'not_a_member'],
  ['nobody', { who: 'nobody' }, 'not_signed_in'],
  ['a run of one point', { points: [home] }, 'invalid_request'],
  ['a run of 62 points', { points: Array(62).fill(home) }, 'invalid_request'],
  ['a place outside the earth', { points: [home, { lat: 91, lng: 0 }] }, 'invalid_request'],
  ['an unknown mode', { mode: 'flight' }, 'invalid_request'],
])('%s gets no roads', async (_case, question, code) => {
  // `question` comes last, so each case spoils one part of an otherwise valid question.
  expect(await ask({ points: [home, park], ...question })).toEqual({ success: false, code });
});

import { beforeEach, expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import type { PersonName } from '../../../tests/support/people.ts';
import { handler } from './handler.ts';

const backend = freshBackend();
beforeEach(() => backend.faults.reset());

const ROADS = { path: '/roads/v1/routing' };
const [home, park, shop] = [
  { lat: -27.47, lng: 153.02 },
  { lat: -27.48, lng: 153.05 },
  { lat: -27.5, lng: 153 },
];
const ask = (points: object[], who: PersonName | 'nobody' = 'owner') =>
  callFunction(backend, who, 'mileage-distances', { points });

const unknown = { metres: null, provider: null, map_data_date: null, fetched_at: null };
const known = (metres: number) => ({
  ...unknown,
  metres,
  provider: 'geoapify',
  fetched_at: expect.any(String),
});

test('each road is looked up once, and says since when it is known', async () => {
  const first = await ask([home, park, home]);
  expect(first).toEqual({
    success: true,
    legs: [known(4072), known(4071)],
    attribution: '© OpenStreetMap contributors, routed by Geoapify',
  });
  const fetchedAt = (answer: typeof first) => Date.parse(answer.legs[0].fetched_at);
  const again = await ask([home, park], 'office');
  expect(fetchedAt(again)).toBe(fetchedAt(first));
  expect(backend.faults.requests(ROADS)).toHaveLength(1);
});

test('a place that no road reaches leaves the others their distances', async () => {
  backend.faults.next(ROADS, { status: 400 });
  const { legs } = await ask([home, { lat: -27.4, lng: 153.4 }]);
  expect(legs).toEqual([unknown]);
  expect((await ask([shop, shop, home])).legs).toEqual([
    { ...known(0), fetched_at: null },
    known(expect.any(Number)),
  ]);
});

test('a project without a provider of roads knows no distance', async () => {
  const { settings, url } = backend.regions.AU;
  const { data } = await (await backend.clientFor('owner')).auth.getSession();
  const request = new Request(url, {
    method: 'POST',
    headers: { authorization: `Bearer ${data.session!.access_token}` },
    body: JSON.stringify({ points: [home, park] }),
  });
  const answer = await handler(request, (name) => (name === 'ROADS_URL' ? undefined : settings[name]));
  expect(await answer.json()).toEqual({ success: true, legs: [unknown], attribution: null });
});

test.each<[string, PersonName | 'nobody', object[], string]>([
  ['crew', 'crew', [home, park], 'not_staff'],
  ['one who left the business', 'switchedOff', [home, park], 'not_staff'],
  ['nobody', 'nobody', [home, park], 'not_signed_in'],
  ['one point', 'owner', [home], 'invalid_request'],
  ['51 points', 'owner', Array(51).fill(home), 'invalid_request'],
  ['a place outside the earth', 'owner', [home, { lat: 91, lng: 0 }], 'invalid_request'],
])('no distances for %s', async (_case, who, points, code) => {
  expect(await ask(points, who)).toMatchObject({ success: false, code });
  expect(backend.faults.requests(ROADS)).toEqual([]);
});

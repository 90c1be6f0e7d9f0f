import { expect, test } from 'vitest';
import { freshBackend } from '../../tests/support/backend.ts';
import { demoClients } from '../demo/clients.ts';
import { REGIONS } from '../region.ts';

const backend = freshBackend();

interface Answer {
  status: string;
  predictions: { description: string }[];
  results: { geometry: { location: object } }[];
}

async function ask(path: string, query: Record<string, string>): Promise<Answer> {
  const { PLACES_URL, PLACES_KEY } = backend.regions.US.settings;
  const parameters = new URLSearchParams({ key: PLACES_KEY!, ...query });
  return (await fetch(`${PLACES_URL}/maps/api/${path}/json?${parameters}`)).json() as Promise<Answer>;
}

const NEAR = '12 Wattle St, Enmore NSW 2042, Australia';
const FAR = '12 Wattle St, Bendigo VIC 3550, Australia';
const AROUND_HOME = { location: '-33.899,151.174', radius: '50000' };

test.each([
  ['anywhere', { input: '12 wat' }, [FAR, NEAR]],
  ['near a point first', { input: '12 wat', ...AROUND_HOME }, [NEAR, FAR]],
  ['near it alone', { input: '12 wat', ...AROUND_HOME, strictbounds: '' }, [NEAR]],
  ['written out', { input: '12 Wattle Street, Bend' }, [FAR]],
  ['in another country', { input: '12 wat', components: 'country:gb' }, []],
])('streets are found %s', async (_case, query, expected) => {
  const { status, predictions } = await ask('place/autocomplete', query);
  expect(predictions.map((place) => place.description)).toEqual(expected);
  expect(status).toBe(expected.length ? 'OK' : 'ZERO_RESULTS');
});

test('each client of the demo businesses is found where it lives', async () => {
  for (const { address_text, lat, lng } of REGIONS.flatMap((region) => demoClients(region, ''))) {
    const { results } = await ask('geocode', { address: address_text! });
    expect(results[0]?.geometry.location, address_text!).toEqual({ lat, lng });
  }
});

test.each([
  ['geocode', { address: '12 Wat' }, 'ZERO_RESULTS'],
  ['place/details', { place_id: 'unknown' }, 'NOT_FOUND'],
  ['place/autocomplete', { input: '12 wat', key: 'guess' }, 'REQUEST_DENIED'],
])('%s of %o: %s', async (path, query, status) => {
  expect(await ask(path, query)).toMatchObject({ status });
});

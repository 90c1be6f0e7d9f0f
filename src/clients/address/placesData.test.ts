import { expect, test, vi } from 'vitest';
import { fetchPlaceAddress, searchPlaces } from './placesData';

vi.mock('@/platform/device', () => ({ isBrowser: false }));

test('an address is written in English also on a phone in Spanish', async () => {
  // The service answers in the phone's language, unless it is asked for another.
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (_url, init) => {
    const language = new Headers(init?.headers).get('accept-language') ?? 'es-US';
    const country = language === 'en' ? 'USA' : 'EE. UU.';
    const formatted_address = `12 Elm St, Austin, TX 78701, ${country}`;
    return Response.json({
      result: { formatted_address, geometry: { location: { lat: 30.3, lng: -97.7 } } },
    });
  });
  const place = { place_id: '1', description: '12 Elm St, Austin, TX, EE. UU.' };
  expect((await fetchPlaceAddress(place, 'token')).address).toBe('12 Elm St, Austin, TX 78701');
});

test('a phone whose build has no key asks nobody', async () => {
  vi.stubEnv('EXPO_PUBLIC_PLACES_KEY', '');
  const ask = vi.spyOn(globalThis, 'fetch');
  const scope = { token: 'token', country: 'us', bias: null };
  expect(await searchPlaces('12 elm', scope, AbortSignal.timeout(1000))).toBe('missing_key');
  expect(ask).not.toHaveBeenCalled();
  vi.unstubAllEnvs();
});

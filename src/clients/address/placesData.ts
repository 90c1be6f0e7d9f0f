import { getClient } from '@/core/backend/state';
import { functionRefusalOf, replyOf, withTimeout } from '@/core/net';
import { buildSettings } from '@/core/buildSettings';
import { isBrowser } from '@/platform/device';
import { findPlaces, locatePlace, PlacesRefused } from '../../../supabase/functions/_shared/places';
import {
  mergePlacePredictions,
  stripCountry,
  type BiasPoint,
  type ChosenAddress,
  type PlacePrediction,
} from './places';

export type SearchFailure = 'missing_key' | 'limit' | 'network' | 'api';

/** What a search needs besides the typed text. */
export interface SearchScope {
  token: string;
  country: string | null;
  bias: BiasPoint | null;
}

const service = () => ({
  url: buildSettings.placesUrl(),
  apiUrl: buildSettings.placesApiUrl(),
  key: buildSettings.placesKey(),
});

/** Browsers need no key: there our server sends the requests, with its own key. */
export const canSearchPlaces = (): boolean => isBrowser || !!buildSettings.placesKey();

/** Browsers can't call the places service, so our server does. */
const throughServer = (body: object, signal?: AbortSignal): Promise<unknown> =>
  replyOf(getClient().functions.invoke('find-places', { body, signal }));

/** One search request. Places near the bias point come first. With `nearbyOnly`, all others are left out. */
export function requestPlaces(
  text: string,
  scope: SearchScope,
  signal: AbortSignal,
  nearbyOnly = false,
): Promise<PlacePrediction[]> {
  const search = { ...scope, text, nearbyOnly };
  return isBrowser
    ? throughServer({ search }, signal).then((reply) => (reply as { places: PlacePrediction[] }).places)
    : withTimeout(findPlaces(service(), search, signal));
}

/** The places near the bias point, then those of the whole country. If the search fails, returns why. */
export async function searchPlaces(
  text: string,
  scope: SearchScope,
  signal: AbortSignal,
): Promise<PlacePrediction[] | SearchFailure> {
  if (!canSearchPlaces()) return 'missing_key';
  try {
    const [nearby, anywhere] = await Promise.all([
      scope.bias ? requestPlaces(text, scope, signal, true) : [],
      requestPlaces(text, { ...scope, bias: null }, signal),
    ]);
    return mergePlacePredictions(nearby, anywhere);
  } catch (failure) {
    const code = functionRefusalOf(failure)?.code;
    if (code === 'places_missing') return 'missing_key';
    if (code === 'rate_limit') return 'limit';
    return failure instanceof PlacesRefused || code === 'places_refused' ? 'api' : 'network';
  }
}

/** Throws if the service doesn't return the place's position. */
export async function fetchPlaceAddress(
  { place_id: id, description }: PlacePrediction,
  token: string,
): Promise<ChosenAddress & BiasPoint> {
  const { address, lat, lng } = isBrowser
    ? ((await throughServer({ place: { id, token } })) as ChosenAddress & BiasPoint)
    : await withTimeout(locatePlace(service(), id, token));
  return { address: stripCountry(address) || description, lat, lng };
}

import { z } from 'zod';
import { withTimeout } from '@/core/net';
import { settings } from '@/core/settings';
import {
  mergePlacePredictions,
  placeAutocompleteUrl,
  placeDetailsUrl,
  stripCountry,
  type BiasPoint,
  type ChosenAddress,
  type PlacePrediction,
} from './places';

export type SearchFailure = 'missing_key' | 'network' | 'api';

/** What all searches of one opening share. */
export interface SearchScope {
  token: string;
  country: string | null;
  bias: BiasPoint | null;
}

const Prediction = z.object({
  place_id: z.string().catch(''),
  description: z.string().catch(''),
  structured_formatting: z
    .object({ main_text: z.string().optional(), secondary_text: z.string().optional() })
    .optional()
    .catch(undefined),
});

const Predictions = z.object({
  status: z.string().nullish(),
  predictions: z.array(Prediction).catch([]),
});

const Details = z.object({
  result: z.object({
    formatted_address: z.string().catch(''),
    geometry: z.object({ location: z.object({ lat: z.number(), lng: z.number() }) }),
  }),
});

/**
 * Else a Spanish phone gets "12 Elm St, Austin, TX 78701, EE. UU.". Clients read the address on their invoices, and
 * contracts find the state in it.
 */
const IN_ENGLISH = { headers: { 'Accept-Language': 'en' } };

const read = (url: string, init: RequestInit): Promise<unknown> =>
  withTimeout(fetch(url, init).then((response) => response.json()));

class RefusedError extends Error {}

/** One request. With `nearbyOnly` for places near the bias point alone; else those come first. Raises its failures. */
export async function requestPlaces(
  text: string,
  { token, country, bias }: SearchScope,
  signal: AbortSignal,
  nearbyOnly = false,
): Promise<PlacePrediction[]> {
  const url = placeAutocompleteUrl(text, settings.placesKey(), token, country, bias, nearbyOnly);
  const { status, predictions } = Predictions.parse(await read(url, { signal }));
  if (status && status !== 'OK' && status !== 'ZERO_RESULTS') throw new RefusedError(status);
  return predictions;
}

/** The places near the bias point, then those of the whole country; or why there are none. */
export async function searchPlaces(
  text: string,
  scope: SearchScope,
  signal: AbortSignal,
): Promise<PlacePrediction[] | SearchFailure> {
  if (!settings.placesKey()) return 'missing_key';
  try {
    const [nearby, anywhere] = await Promise.all([
      scope.bias ? requestPlaces(text, scope, signal, true) : [],
      requestPlaces(text, { ...scope, bias: null }, signal),
    ]);
    return mergePlacePredictions(nearby, anywhere);
  } catch (failure) {
    return failure instanceof RefusedError ? 'api' : 'network';
  }
}

/** Raises when the service doesn't tell where the place is. */
export async function fetchPlaceAddress(
  place: PlacePrediction,
  token: string,
): Promise<ChosenAddress & BiasPoint> {
  const url = placeDetailsUrl(place.place_id, settings.placesKey(), token);
  const { result } = Details.parse(await read(url, IN_ENGLISH));
  return {
    address: stripCountry(result.formatted_address) || place.description,
    ...result.geometry.location,
  };
}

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

const read = (url: string, signal?: AbortSignal): Promise<unknown> =>
  withTimeout(fetch(url, { signal }).then((response) => response.json()));

/** The places near the bias point, then those of the whole country; or why there are none. */
export async function searchPlaces(
  text: string,
  { token, country, bias }: SearchScope,
  signal: AbortSignal,
): Promise<PlacePrediction[] | SearchFailure> {
  const key = settings.placesKey();
  if (!key) return 'missing_key';
  const ask = async (near?: BiasPoint) =>
    Predictions.parse(await read(placeAutocompleteUrl(text, key, token, country, near, !!near), signal));
  try {
    const [nearby, anywhere] = await Promise.all([bias && ask(bias), ask()]);
    if (isRefusal(nearby?.status) || isRefusal(anywhere.status)) return 'api';
    return mergePlacePredictions(nearby?.predictions ?? [], anywhere.predictions);
  } catch {
    return 'network';
  }
}

const isRefusal = (status?: string | null) => !!status && status !== 'OK' && status !== 'ZERO_RESULTS';

/** Raises when the service doesn't tell where the place is. */
export async function fetchPlaceAddress(place: PlacePrediction, token: string): Promise<ChosenAddress> {
  const { result } = Details.parse(await read(placeDetailsUrl(place.place_id, settings.placesKey(), token)));
  return {
    address: stripCountry(result.formatted_address) || place.description,
    ...result.geometry.location,
  };
}

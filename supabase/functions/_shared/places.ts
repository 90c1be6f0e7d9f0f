import { z } from 'zod';

// Google's search for addresses. Its older service can't be switched on for projects made since March 2025. If it isn't
// switched on, we ask the present service.

export interface PlacesService {
  /** The older service's address. */
  url: string;
  /** The present service's address. */
  apiUrl: string;
  key: string;
}

export interface BiasPoint {
  lat: number;
  lng: number;
}

export interface PlaceSearch {
  text: string;
  /** The same until the user has chosen a place: the service bills these requests as one. */
  token: string;
  country: string | null;
  bias: BiasPoint | null;
  /** Finds only places near the bias point. Otherwise, they come first. */
  nearbyOnly: boolean;
}

export interface PlacePrediction {
  place_id: string;
  description: string;
  structured_formatting?: { main_text?: string; secondary_text?: string };
}

export interface FoundPlace extends BiasPoint {
  address: string;
}

export class PlacesRefused extends Error {}

const NEARBY_METRES = 50_000;

export function placeAutocompleteUrl(
  input: string,
  key: string,
  token: string,
  country?: string | null,
  bias?: BiasPoint | null,
  strict = false,
): string {
  return olderUrl('autocomplete', [
    `key=${encodeURIComponent(key)}`,
    `input=${encodeURIComponent(input.trim())}`,
    `sessiontoken=${encodeURIComponent(token)}`,
    'types=address',
    // `region` takes an internet domain, such as "uk".
    ...(country ? [`region=${country === 'gb' ? 'uk' : country}`, `components=country:${country}`] : []),
    ...(bias ? [`location=${bias.lat},${bias.lng}`, `radius=${NEARBY_METRES}`] : []),
    ...(bias && strict ? ['strictbounds'] : []),
  ]);
}

const placeDetailsUrl = (placeId: string, key: string, token: string): string =>
  olderUrl('details', [
    `key=${encodeURIComponent(key)}`,
    `place_id=${encodeURIComponent(placeId)}`,
    'fields=geometry,formatted_address',
    `sessiontoken=${encodeURIComponent(token)}`,
  ]);

const olderUrl = (question: string, parameters: string[]) =>
  `/maps/api/place/${question}/json?${parameters.join('&')}`;

const Predictions = z.object({
  predictions: z
    .array(
      z.object({
        place_id: z.string().catch(''),
        description: z.string().catch(''),
        structured_formatting: z
          .object({ main_text: z.string().optional(), secondary_text: z.string().optional() })
          .optional()
          .catch(undefined),
      }),
    )
    .catch([]),
});

const Text = z.object({ text: z.string() });
const Suggestions = z.object({
  suggestions: z
    .array(
      z.object({
        placePrediction: z.object({
          placeId: z.string(),
          text: Text,
          structuredFormat: z.object({ mainText: Text, secondaryText: Text.optional() }),
        }),
      }),
    )
    .default([]),
});

export const findPlaces = (
  service: PlacesService,
  { text, token, country, bias, nearbyOnly }: PlaceSearch,
  signal?: AbortSignal,
): Promise<PlacePrediction[]> =>
  askEither(
    service,
    async () => {
      const url = placeAutocompleteUrl(text, service.key, token, country, bias, nearbyOnly);
      return Predictions.parse(await askOlder(service, url, { signal })).predictions;
    },
    async () => {
      const circle = bias && {
        circle: { center: { latitude: bias.lat, longitude: bias.lng }, radius: NEARBY_METRES },
      };
      const body = {
        input: text.trim(),
        sessionToken: token,
        includedPrimaryTypes: ['street_address', 'premise', 'subpremise', 'route'],
        ...(country && { regionCode: country, includedRegionCodes: [country] }),
        ...(circle && { [nearbyOnly ? 'locationRestriction' : 'locationBias']: circle }),
      };
      const init = { method: 'POST', body: JSON.stringify(body), signal };
      const { suggestions } = Suggestions.parse(await askPresent(service, '/places:autocomplete', init));
      return suggestions.map(({ placePrediction: { placeId, text: whole, structuredFormat: lines } }) => ({
        place_id: placeId,
        description: whole.text,
        structured_formatting: {
          main_text: lines.mainText.text,
          secondary_text: lines.secondaryText?.text,
        },
      }));
    },
  );

const Details = z.object({
  result: z.object({
    formatted_address: z.string().catch(''),
    geometry: z.object({ location: z.object({ lat: z.number(), lng: z.number() }) }),
  }),
});

/**
 * Without this, a Spanish phone gets "12 Elm St, Austin, TX 78701, EE. UU.". Clients read the address on their
 * invoices, and contracts find the state in it. The present service always answers in English.
 */
const IN_ENGLISH = { 'Accept-Language': 'en' };

const Place = z.object({
  formattedAddress: z.string().default(''),
  location: z.object({ latitude: z.number(), longitude: z.number() }),
});

/** Throws if the service doesn't tell where the place is. */
export const locatePlace = (
  service: PlacesService,
  placeId: string,
  token: string,
  signal?: AbortSignal,
): Promise<FoundPlace> =>
  askEither(
    service,
    async () => {
      const url = placeDetailsUrl(placeId, service.key, token);
      const { result } = Details.parse(await askOlder(service, url, { headers: IN_ENGLISH, signal }));
      return { address: result.formatted_address, ...result.geometry.location };
    },
    async () => {
      const path = `/places/${encodeURIComponent(placeId)}?sessionToken=${encodeURIComponent(token)}`;
      const headers = { 'X-Goog-FieldMask': 'formattedAddress,location' };
      const { formattedAddress, location } = Place.parse(
        await askPresent(service, path, { headers, signal }),
      );
      return { address: formattedAddress, lat: location.latitude, lng: location.longitude };
    },
  );

const presentOnly = new Set<string>();

/** The older service isn't switched on for this key, or doesn't know the key. Then we ask the present service. */
class NotSwitchedOn extends PlacesRefused {}

async function askEither<Answer>(
  { key }: PlacesService,
  older: () => Promise<Answer>,
  present: () => Promise<Answer>,
): Promise<Answer> {
  if (presentOnly.has(key)) return present();
  try {
    return await older();
  } catch (refusal) {
    if (!(refusal instanceof NotSwitchedOn)) throw refusal;
    const answer = await present();
    presentOnly.add(key);
    return answer;
  }
}

const Status = z.object({ status: z.string().nullish() });

async function askOlder({ url }: PlacesService, path: string, init: RequestInit): Promise<unknown> {
  const response = await fetch(url + path, init);
  if (!response.ok) throw new PlacesRefused(String(response.status));
  const answer: unknown = await response.json();
  const { status } = Status.parse(answer);
  if (status === 'REQUEST_DENIED') throw new NotSwitchedOn(status);
  if (status && !['OK', 'ZERO_RESULTS'].includes(status)) throw new PlacesRefused(status);
  return answer;
}

async function askPresent(
  { apiUrl, key }: PlacesService,
  path: string,
  init: Omit<RequestInit, 'headers'> & { headers?: Record<string, string> },
): Promise<unknown> {
  const headers = { 'Content-Type': 'application/json', 'X-Goog-Api-Key': key, ...init.headers };
  const response = await fetch(`${apiUrl}/v1${path}`, { ...init, headers });
  if (!response.ok) throw new PlacesRefused(String(response.status));
  return response.json();
}

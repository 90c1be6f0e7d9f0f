import { z } from 'zod';
import type { Service } from '../region.ts';
import { positionOf, STREETS, type Position, type Street } from './streets.ts';

const METRES_A_DEGREE = 111_195;
const MOST_PREDICTIONS = 5;

const COUNTRIES = {
  AU: { code: 'au', name: 'Australia' },
  US: { code: 'us', name: 'USA' },
  UK: { code: 'gb', name: 'UK' },
};
const LONG_FORMS: Record<string, string> = { st: 'street', rd: 'road', ave: 'avenue', s: 'south' };
/** A house number such as "12", "12a" or "3/12" (a flat), then the rest. */
const HOUSE_AND_REST = /^\s*((?:\d+\/)?\d+[a-z]?\b)?(.*)$/is;

/** A street, or a house in it. */
interface Place {
  street: Street;
  house: string;
}

const QUESTIONS: Record<string, (query: URLSearchParams) => object> = {
  '/places/maps/api/place/autocomplete/json': autocomplete,
  '/places/maps/api/place/details/json': details,
  '/places/maps/api/geocode/json': geocode,
};

/**
 * The older service answers a refusal with HTTP status 200, and names the reason in the body. It doesn't take keys of
 * newer projects.
 */
export const placesService =
  (keys: string[], newerKeys: string[]): Service =>
  async (request) => {
    const { pathname, searchParams } = new URL(request.url);
    if (pathname.startsWith('/places/v1/')) {
      const isKnown = newerKeys.includes(request.headers.get('x-goog-api-key') ?? '');
      return isKnown ? presentAnswer(request) : presentRefusal(403, 'PERMISSION_DENIED');
    }
    const answer = QUESTIONS[pathname];
    if (!answer) return new Response('Not Found', { status: 404 });
    const isKnown = keys.includes(searchParams.get('key') ?? '');
    return Response.json(
      isKnown ? answer(searchParams) : { status: 'REQUEST_DENIED', error_message: 'The key is invalid.' },
    );
  };

const presentRefusal = (code: number, status: string) =>
  Response.json({ error: { code, status, message: 'Refused' } }, { status: code });

const Circle = z.object({
  circle: z.object({
    center: z.object({ latitude: z.number(), longitude: z.number() }),
    radius: z.number().max(50_000),
  }),
});
const PresentSearch = z.strictObject({
  input: z.string().min(1),
  sessionToken: z.string().regex(/^[\w-]{1,36}$/),
  includedPrimaryTypes: z.array(z.string()).max(5),
  regionCode: z.string().length(2).optional(),
  includedRegionCodes: z.array(z.string().length(2)).max(15).optional(),
  locationBias: Circle.optional(),
  locationRestriction: Circle.optional(),
});

/** Answers like the service's newer version, which has another format. */
async function presentAnswer(request: Request): Promise<Response> {
  const { pathname } = new URL(request.url);
  if (pathname !== '/places/v1/places:autocomplete') {
    const place = details(new URLSearchParams({ place_id: decodeURIComponent(pathname.split('/').at(-1)!) }));
    if (!place.result || !request.headers.get('x-goog-fieldmask'))
      return presentRefusal(400, 'INVALID_ARGUMENT');
    const { lat, lng } = place.result.geometry.location;
    return Response.json({
      formattedAddress: place.result.formatted_address,
      location: { latitude: lat, longitude: lng },
    });
  }
  const { data } = PresentSearch.safeParse(await request.json());
  if (!data || (data.locationBias && data.locationRestriction))
    return presentRefusal(400, 'INVALID_ARGUMENT');
  const near = (data.locationRestriction ?? data.locationBias)?.circle;
  const { predictions } = autocomplete(
    new URLSearchParams({
      input: data.input,
      ...(data.includedRegionCodes && { components: `country:${data.includedRegionCodes[0]}` }),
      ...(near && {
        location: `${near.center.latitude},${near.center.longitude}`,
        radius: String(near.radius),
      }),
      ...(data.locationRestriction && { strictbounds: '' }),
    }),
  );
  const suggestions = predictions.map(({ place_id, description, structured_formatting: lines }) => ({
    placePrediction: {
      placeId: place_id,
      text: { text: description },
      structuredFormat: {
        mainText: { text: lines.main_text },
        secondaryText: { text: lines.secondary_text },
      },
    },
  }));
  return Response.json(suggestions.length ? { suggestions } : {});
}

/**
 * Matches the beginnings of words. Places near `location` come first; with `strictbounds`, only those within `radius`.
 */
function autocomplete(query: URLSearchParams) {
  const input = query.get('input');
  if (!input) return { status: 'INVALID_REQUEST', predictions: [] };
  const centre = middleOf(query.get('location'));
  const radius = query.has('strictbounds') ? Number(query.get('radius')) : Infinity;
  const predictions = placesOf(input, query, centre, (word, typed) => word.startsWith(typed))
    .filter(({ street }) => !centre || metresBetween(street, centre) <= radius)
    .slice(0, MOST_PREDICTIONS)
    .map((place) => ({
      place_id: idOf(place),
      description: addressOf(place),
      structured_formatting: { main_text: firstLineOf(place), secondary_text: areaOf(place.street) },
    }));
  return { status: predictions.length ? 'OK' : 'ZERO_RESULTS', predictions };
}

function details(query: URLSearchParams) {
  const [, index, house = ''] = /^(\d+):(.*)$/.exec(query.get('place_id') ?? '') ?? [];
  const street = STREETS[Number(index)];
  return street
    ? { status: 'OK', result: resultOf({ street, house }) }
    : { status: 'NOT_FOUND', result: null };
}

/** Matches whole words. Places near the middle of `bounds` come first. */
function geocode(query: URLSearchParams) {
  const address = query.get('address');
  if (!address) return { status: 'INVALID_REQUEST', results: [] };
  const centre = middleOf(query.get('bounds'));
  const results = placesOf(address, query, centre, (word, typed) => word === typed).map(resultOf);
  return { status: results.length ? 'OK' : 'ZERO_RESULTS', results };
}

/**
 * Finds streets whose address has all words of `text`, apart from the house number. The street's name must have the
 * first of these words.
 */
function placesOf(
  text: string,
  query: URLSearchParams,
  centre: Position | null,
  fits: (word: string, typed: string) => boolean,
): Place[] {
  const [, house = '', rest = ''] = HOUSE_AND_REST.exec(text) ?? [];
  const typed = wordsOf(rest);
  const country = /country:(\w+)/.exec(query.get('components') ?? '')?.[1]?.toLowerCase();
  const holds = (known: string, wanted: string) =>
    wordsOf(known).some((word) => fits(word, wanted) || fits(longFormOf(word), longFormOf(wanted)));

  return STREETS.filter(({ region }) => !country || COUNTRIES[region].code === country)
    .filter(({ name }) => typed[0] && holds(name, typed[0]))
    .filter((street) => typed.every((word) => holds(addressOf({ street, house: '' }), word)))
    .sort((a, b) => (centre ? metresBetween(a, centre) - metresBetween(b, centre) : 0))
    .map((street) => ({ street, house }));
}

const wordsOf = (text: string): string[] => text.toLowerCase().match(/[\p{L}\d]+/gu) ?? [];
const longFormOf = (word: string) => (Object.hasOwn(LONG_FORMS, word) ? LONG_FORMS[word]! : word);

const idOf = ({ street, house }: Place) => `${STREETS.indexOf(street)}:${house}`;
const firstLineOf = ({ street, house }: Place) => `${house} ${street.name}`.trim();
const areaOf = ({ area, region }: Street) => `${area}, ${COUNTRIES[region].name}`;
const addressOf = (place: Place) => `${firstLineOf(place)}, ${areaOf(place.street)}`;

const resultOf = (place: Place) => ({
  place_id: idOf(place),
  types: [place.house ? 'street_address' : 'route'],
  formatted_address: addressOf(place),
  geometry: { location: positionOf(place.street, place.house) },
});

/** `points` is "lat,lng", or two corners: "lat,lng|lat,lng". */
function middleOf(points: string | null): Position | null {
  if (!points) return null;
  const [lat = 0, lng = 0, otherLat = lat, otherLng = lng] = points.split(/[,|]/).map(Number);
  return { lat: (lat + otherLat) / 2, lng: (lng + otherLng) / 2 };
}

const metresBetween = (a: Position, b: Position) =>
  METRES_A_DEGREE * Math.hypot(a.lat - b.lat, (a.lng - b.lng) * Math.cos((a.lat * Math.PI) / 180));

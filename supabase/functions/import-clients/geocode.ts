import { z } from 'zod';
import { type Env, isRefusal } from '../_shared/answer.ts';
import type { Server } from '../_shared/clients.ts';
import { limit } from '../_shared/limits.ts';
import { doorKey, isStreetKind, mayShareArea, partsOf, type AddressParts } from './addresses.ts';
import type { ClientRecord, Place } from './records.ts';
import type { Caller } from './sessions.ts';
import { sideBySide } from './sideBySide.ts';
import { distinct, plain } from './words.ts';

/** The hosted service ends a call that takes too much processor time, and the look-ups would be paid for nothing. */
export const MOST_A_CALL = 500;
const AT_ONCE = 16;
const REQUEST_MS = 10_000;
/** About 50 km. */
const NEARBY_DEGREES = 0.45;
/** After so many failures in a row, the service counts as down. */
const MOST_FAILURES = 2 * AT_ONCE;
/** For one business: three times as many as the longest list has. */
const ADDRESSES_A_MONTH = 15_000;
const COUNTRY = /,\s*(?:Australia|New Zealand|USA|United States|UK|United Kingdom|Canada)$/i;

const Answer = z.object({
  status: z.enum(['OK', 'ZERO_RESULTS']),
  results: z.array(
    z.object({
      formatted_address: z.string().transform((address) => address.replace(COUNTRY, '')),
      geometry: z.object({ location: z.object({ lat: z.number(), lng: z.number() }) }),
    }),
  ),
});

type Business = Pick<Caller, 'business' | 'country' | 'home'>;

/**
 * Looks up the addresses of records whose `place` is undefined. Some stay undefined if look-ups fail, or if `limitMs`
 * or the month's limit is reached. `left`: how many addresses exceed `MOST_A_CALL`, or 0 if no look-up succeeded.
 */
export async function geocoded(
  records: ClientRecord[],
  business: Business,
  { server, env }: { server: Server; env: Env },
  limitMs: number,
): Promise<{ records: ClientRecord[]; left: number }> {
  if (!env('PLACES_URL')) return { records, left: 0 };
  const timeUp = AbortSignal.timeout(limitMs);
  const open = records.filter(({ address, place }) => address && place === undefined);
  const wanted = distinct(
    open.map(({ address }) => address),
    plain,
  );
  const addresses = wanted.slice(0, MOST_A_CALL);
  const takeBack = addresses.length ? await countLookUps(addresses.length, business, server) : null;
  if (!takeBack) return { records, left: 0 };
  const places = new Map<string, Place | null>();
  let failures = 0;
  await sideBySide(addresses, AT_ONCE, async (address) => {
    if (timeUp.aborted || failures >= MOST_FAILURES) return;
    try {
      places.set(plain(address), await placeOf(address, business, env, timeUp));
      failures = 0;
    } catch {
      failures += 1; // The error isn't logged: it can hold the request's address, and so the key.
    }
  });
  // If the service is down, the tries don't count towards the month's limit.
  if (!places.size) await takeBack();
  if (failures) console.warn('The places service left addresses of an import unanswered');
  const houses = [...records.map(({ place }) => place), ...places.values()].filter((place) => !!place);
  return {
    records: records.map((record) => {
      const place = places.get(plain(record.address));
      if (place === undefined) return record;
      const isStray = place && !houseOf(record.address).area.length && isRemote(place, houses, business.home);
      return { ...record, place: isStray ? null : place };
    }),
    left: places.size ? wanted.length - addresses.length : 0,
  };
}

/**
 * Counts the addresses, as each costs money. Returns a function that uncounts them, or null above the month's limit.
 */
async function countLookUps(times: number, { business }: Business, server: Server) {
  const month = { most: ADDRESSES_A_MONTH, minutes: 30 * 24 * 60 };
  try {
    return await limit(server, { kind: 'import_address', subject: business, times, ...month });
  } catch (error) {
    if (isRefusal(error, 'rate_limit')) return null;
    throw error;
  }
}

async function placeOf(
  address: string,
  { country, home }: Business,
  env: Env,
  timeUp: AbortSignal,
): Promise<Place | null> {
  const wanted = partsOf(address);
  const house = houseOf(address);
  // Without a house number the service returns the middle of the street.
  if (!house.numbers.length) return null;

  const corners =
    home && [-NEARBY_DEGREES, NEARBY_DEGREES].map((way) => `${home.lat + way},${home.lng + way}`);
  const query = new URLSearchParams({
    key: env('PLACES_KEY') ?? '',
    address,
    ...(country && { components: `country:${country}` }),
    ...(corners && { bounds: corners.join('|') }),
  });
  const signal = AbortSignal.any([timeUp, AbortSignal.timeout(REQUEST_MS)]);
  const response = await fetch(`${env('PLACES_URL')}/maps/api/geocode/json?${query}`, { signal });
  const { results } = Answer.parse(await response.json());
  const found = results.find(({ formatted_address }) =>
    isSameHouse(house, houseOf(formatted_address), country),
  );
  if (!found) return null;
  const isWhole = doorKey(partsOf(found.formatted_address)).startsWith(doorKey(wanted));
  return { formatted: isWhole ? found.formatted_address : null, ...found.geometry.location };
}

/** Drops a house's name before its number, as it may end like a street's: "Rose Court, 3 Oak Rd" is 3 Oak Rd. */
const houseOf = (address: string) => partsOf(address.replace(/^[^\d,]+, (?=\d)/, ''));

/**
 * If the service doesn't know a house, it returns the nearest thing that it knows. Then the client gets no pin on the
 * map, as a wrong one would send the crew elsewhere.
 */
function isSameHouse(wanted: AddressParts, offered: AddressParts, country: string | null): boolean {
  const street = offered.street.join(' ');
  // In a numbered street the house number comes first: "10123 99 St NW".
  const [ours, theirs] = [wanted, offered].map(({ numbers }) =>
    numbers.slice(/^(?:st|ave)(?: [nsew]{1,2})?$/.test(street) ? -2 : -1).join(),
  );
  // Nearly all streets in Edmonton end in "NW".
  const isUsual = (word: string) => word === 'nw' && offered.area.includes('edmonton');
  return (
    ours === theirs &&
    wanted.street.every((word) => [...offered.street, ...offered.area].includes(word)) &&
    offered.street.every(
      (word) => wanted.street.includes(word) || isUsual(word) || mayBeLeftOut(word, wanted, country),
    ) &&
    mayShareArea(wanted, offered)
  );
}

/**
 * "12 Main" is 12 Main St, "3 Esplanade" is 3 The Esplanade, and for Americans "12 Main St" is also 12 N Main St. But
 * "6 Park Rd" isn't 6 Grove Park Rd.
 */
const mayBeLeftOut = (word: string, { street }: AddressParts, country: string | null) =>
  word === 'the' ||
  (isStreetKind(word) ? !street.some(isStreetKind) : country === 'US' && /^[ns]?[ew]?$/.test(word));

/**
 * Whether the place is far from home and from all other houses of the list. Then it is a street of that name in another
 * town.
 */
function isRemote(place: Place, houses: readonly Place[], home: Business['home']): boolean {
  const degreesTo = ({ lat, lng }: { lat: number; lng: number }) =>
    Math.hypot(lat - place.lat, (lng - place.lng) * Math.cos((lat * Math.PI) / 180));
  const others = [home ?? [], houses].flat().filter((other) => degreesTo(other) > 0);
  return others.length > 0 && others.every((other) => degreesTo(other) > NEARBY_DEGREES);
}

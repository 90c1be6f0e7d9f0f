import type { MapRegion, Place } from '@/platform/map/types';
import { filterClientsByQuery, normaliseClientQuery, type SearchableClient } from '../clientSearch';

interface StoredPlace {
  lat?: number | string | null;
  lng?: number | string | null;
}

type KnownClient = SearchableClient & { id: string };

export interface ClientPin extends Place, Omit<KnownClient, 'address_text'> {
  address?: string | null;
}

export interface PinGroup extends Place {
  key: string;
  clients: ClientPin[];
}

/** The ids of the pins that a search finds; null while nothing is searched. */
export type MatchSet = ReadonlySet<string> | null;

const KM_PER_DEGREE = { lat: 110.57, lng: 111.32 };
/**
 * A pin is an outlier if it is over `leastKm` from the centre, and over `factor` times the usual distance. `share` of
 * all pins lie within the usual distance. With fewer than `fromPins` pins, there are no outliers.
 */
const OUTLIERS = { fromPins: 3, share: 0.75, factor: 4, leastKm: 300 };
const REGION = { widening: 1.3, leastSpan: 0.02 };

const readDegrees = (stored: StoredPlace['lat']): number =>
  typeof stored === 'number' ? stored : typeof stored === 'string' && stored.trim() ? Number(stored) : NaN;

/** Null also for 0, 0, which counts as unknown. */
export function readClientCoords(client: StoredPlace): Place | null {
  const [lat, lng] = [readDegrees(client.lat), readDegrees(client.lng)];
  return Math.abs(lat) <= 90 && Math.abs(lng) <= 180 && (lat !== 0 || lng !== 0) ? { lat, lng } : null;
}

export const countClientsWithoutLocation = (clients: readonly StoredPlace[]): number =>
  clients.filter((client) => !readClientCoords(client)).length;

export const buildClientPins = (clients: readonly (KnownClient & StoredPlace)[]): ClientPin[] =>
  clients.flatMap((client) => {
    const place = readClientCoords(client);
    if (!place) return [];
    const { id, name, address_text: address, phone, email, invoice_email, phones } = client;
    const contacts = Object.entries({ phone, email, invoice_email, phones });
    const known = contacts.filter(([, value]) => value !== null && value !== undefined);
    return { id, name, address, ...place, ...Object.fromEntries(known) };
  });

/** Searches all `clients` if given, so that the map shows the same matches as the list. */
export function matchingPinIds(
  pins: readonly ClientPin[],
  query: string | null | undefined,
  clients?: readonly KnownClient[],
): MatchSet {
  if (!normaliseClientQuery(query)) return null;
  const searched = clients ?? pins.map((pin) => ({ ...pin, address_text: pin.address }));
  const found = new Set(filterClientsByQuery(searched, query).map(({ id }) => id));
  return new Set(pins.map(({ id }) => id).filter((id) => found.has(id)));
}

export const isPinDimmed = (clientId: string, matches: MatchSet): boolean =>
  !!matches && !matches.has(clientId);

export const pinsToFrame = (pins: readonly ClientPin[], matches: MatchSet): readonly ClientPin[] =>
  matches?.size ? pins.filter(({ id }) => matches.has(id)) : pins;

/** Rounds to about a metre. */
const locationKey = (lat: number, lng: number): string => `${lat.toFixed(5)},${lng.toFixed(5)}`;

export function groupPinsByLocation(pins: readonly ClientPin[]): PinGroup[] {
  const groups = new Map<string, PinGroup>();
  for (const pin of pins) {
    const key = locationKey(pin.lat, pin.lng);
    const group = groups.get(key) ?? { key, lat: pin.lat, lng: pin.lng, clients: [] };
    group.clients.push(pin);
    groups.set(key, group);
  }
  return [...groups.values()];
}

export const isGroupDimmed = ({ clients }: PinGroup, matches: MatchSet): boolean =>
  clients.every(({ id }) => isPinDimmed(id, matches));

/** The clients who match the search come first. */
export const orderGroupClients = ({ clients }: PinGroup, matches: MatchSet): ClientPin[] => [
  ...clients.filter(({ id }) => !isPinDimmed(id, matches)),
  ...clients.filter(({ id }) => isPinDimmed(id, matches)),
];

const ascending = (values: number[]): number[] => [...values].sort((a, b) => a - b);

function median(values: number[]): number {
  const sorted = ascending(values);
  const middle = (sorted.length - 1) / 2;
  return (sorted[Math.floor(middle)]! + sorted[Math.ceil(middle)]!) / 2;
}

/** A single address misplaced on another continent would shrink all others to a dot. */
export function withoutOutliers<Pin extends Place>(pins: readonly Pin[]): readonly Pin[] {
  if (pins.length < OUTLIERS.fromPins) return pins;
  const centre = { lat: median(pins.map(({ lat }) => lat)), lng: median(pins.map(({ lng }) => lng)) };
  const kmPerLng = KM_PER_DEGREE.lng * Math.cos((centre.lat * Math.PI) / 180);
  const kmAway = ({ lat, lng }: Place) =>
    Math.hypot((lat - centre.lat) * KM_PER_DEGREE.lat, (lng - centre.lng) * kmPerLng);
  const usualKm = ascending(pins.map(kmAway))[Math.floor(pins.length * OUTLIERS.share)]!;
  const mostKm = Math.max(OUTLIERS.leastKm, OUTLIERS.factor * usualKm);
  return pins.filter((pin) => kmAway(pin) <= mostKm);
}

function axisOf(degrees: number[], mostSpan: number) {
  const [least, most] = [Math.min(...degrees), Math.max(...degrees)];
  const span = Math.max((most - least) * REGION.widening, REGION.leastSpan);
  return { middle: (least + most) / 2, span: Math.min(span, mostSpan) };
}

export function regionForPins(pins: readonly Place[]): MapRegion | null {
  if (!pins.length) return null;
  const [lats, lngs] = [pins.map(({ lat }) => lat), pins.map(({ lng }) => lng)];
  const [down, across] = [axisOf(lats, 180), axisOf(lngs, 360)];
  return {
    latitude: down.middle,
    longitude: across.middle,
    latitudeDelta: down.span,
    longitudeDelta: across.span,
  };
}

/** Changes when pins are added, removed, moved or reordered. */
export const pinSignature = (pins: readonly ClientPin[]): string =>
  pins.map(({ id, lat, lng }) => `${id}@${locationKey(lat, lng)}`).join('|');

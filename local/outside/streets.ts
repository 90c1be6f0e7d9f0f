import { businesses } from '../demo/businesses.ts';
import { demoClients } from '../demo/clients.ts';
import { REGIONS, type Region } from '../region.ts';

export interface Position {
  lat: number;
  lng: number;
}

/**
 * `lat` and `lng` are the position of the house with the number `house`. `positionOf` works out the positions of all
 * other numbers from it.
 */
export interface Street extends Position {
  region: Region;
  name: string;
  /** Such as "Enmore NSW 2042". */
  area: string;
  house: number;
}

const DEGREES_A_HOUSE = 0.00004;

/** Streets around the businesses of the tests in `e2e/`. Only the first is 700 km away. */
const AROUND_ENMORE: [address: string, lat: number, lng: number][] = [
  ['1 Wattle St, Bendigo VIC 3550', -36.758, 144.273],
  ['1 Wattle St, Enmore NSW 2042', -33.9035, 151.1695],
  ['1 Park Rd, Enmore NSW 2042', -33.899, 151.174],
  ['1 Bay St, Enmore NSW 2042', -33.9012, 151.1782],
  ['1 Elm St, Enmore NSW 2042', -33.8958, 151.1768],
  ['1 Oak Rd, Enmore NSW 2042', -33.8971, 151.1684],
  ['1 Hill Rd, Enmore NSW 2042', -33.9058, 151.1751],
];

function streetOf(region: Region, address: string, lat: number, lng: number): Street {
  const [, house, name, area] = /^(\d+) (.+?), (.+)$/.exec(address)!;
  return { region, name: name!, area: area!, house: Number(house), lat, lng };
}

function demoStreets(region: Region): Street[] {
  const { home_address, home_lat, home_lng } = businesses[region].business;
  return [{ address_text: home_address, lat: home_lat, lng: home_lng }, ...demoClients(region, '')].flatMap(
    ({ address_text, lat, lng }) =>
      address_text && lat && lng ? streetOf(region, address_text, lat, lng) : [],
  );
}

export const STREETS: Street[] = [
  ...AROUND_ENMORE.map((known) => streetOf('AU', ...known)),
  ...REGIONS.flatMap(demoStreets),
];

/** The numbers rise towards the east. */
export function positionOf(street: Street, house: string): Position {
  const housesAway = house ? Number(/(\d+)\D?$/.exec(house)?.[1]) - street.house : 0;
  return { lat: street.lat, lng: Number((street.lng + housesAway * DEGREES_A_HOUSE).toFixed(6)) };
}

import { randomUUID } from 'node:crypto';

// What the journeys' own businesses have in common.

export const HOME = { lat: -33.899, lng: 151.174 };

/** Where the Australian businesses start the day */
export const HOME_ADDRESS = {
  country: 'AU',
  home_address: '1 Park Rd, Enmore',
  home_lat: HOME.lat,
  home_lng: HOME.lng,
} as const;

/** Where it is between nine and ten now, so that no journey meets midnight or a change of the clocks. */
export function morningZone(): string {
  const hoursAhead = ((9 - new Date().getUTCHours() + 35) % 24) - 11;
  return hoursAhead ? `Etc/GMT${hoursAhead > 0 ? '-' : '+'}${Math.abs(hoursAhead)}` : 'Atlantic/Reykjavik';
}

export const ownedBy = <Row>(user_id: string, rows: Row[]) => rows.map((row) => ({ ...row, user_id }));

/** A client on a spiral around home, a few kilometres wide. */
export const aClient = (user_id: string, name: string, i: number) => ({
  id: randomUUID(),
  user_id,
  name,
  address_text: `${10 + i} Bay St, Enmore`,
  phone: `0412 555 ${100 + i}`,
  email: `${name.toLowerCase()}@clients.example`,
  lat: HOME.lat + Math.sin(i * 2.4) * (0.005 + i * 0.001),
  lng: HOME.lng + Math.cos(i * 2.4) * (0.005 + i * 0.001),
});

/** Seven days of so many minutes */
export const workingWeek = (max_minutes: number, dayOff?: number) =>
  Array.from({ length: 7 }, (_, day_of_week) => ({
    day_of_week,
    max_minutes,
    is_active: day_of_week !== dayOff,
  }));

import type { Region } from '../region.ts';
import type { Row } from '../rows.ts';

/** Days between the visits of a series. */
export const STEPS = { Weekly: 7, Fortnightly: 14, 'Monthly (4w)': 28 };

/** A visit on a day counted from today, and its series. */
export interface Booking {
  client: string;
  service: string;
  price: number;
  minutes: number;
  /** Null for a single visit. */
  frequency: keyof typeof STEPS | null;
  day: number;
  /** The worker's first name. Undefined means the owner, and null nobody yet. */
  worker?: string | null;
  helper?: string;
  startsAt?: string;
  /** How many visits the season has, if the visit belongs to one. Seasons are paid in monthly bills. */
  seasonOf?: number;
  /** How many of the season's visits were before `day`. The default is 1. */
  seasonDone?: number;
  /** The next visits are paid ahead. */
  isPrepaid?: boolean;
}

const book = (
  day: number,
  client: string,
  service: string,
  price: number,
  minutes: number,
  frequency: Booking['frequency'],
  more: Partial<Booking> = {},
): Booking => ({ day, client, service, price, minutes, frequency, ...more });

const jai = { worker: 'Jai' };
const tess = { worker: 'Tess' };

/** In the order of each day's run. */
export const BOOKINGS: Record<Region, Booking[]> = {
  AU: [
    book(0, 'Margaret Ellison', 'Lawn mowing', 65, 40, 'Weekly'),
    book(0, 'Harold Finch', 'Lawn mowing', 55, 35, 'Weekly', { isPrepaid: true }),
    book(0, 'Tom & Jess Barker', 'Mow & edge', 80, 50, 'Fortnightly'),
    book(0, 'Sophie Nguyen', 'Mow & edge', 95, 60, 'Fortnightly'),
    book(0, 'Malcolm Court', 'Common grounds', 165, 90, 'Weekly', { helper: 'Jai' }),
    book(0, 'Lakshmi Pillai', 'Hedge trimming', 180, 90, null),
    book(0, 'Dennis Okafor', 'Garden tidy', 110, 60, 'Monthly (4w)'),
    book(0, 'Ben Castellano', 'Lawn mowing', 70, 45, 'Weekly', jai),
    book(0, 'Amelia Wright', 'Lawn mowing', 60, 40, 'Fortnightly', jai),
    book(0, 'Yasmin Haddad', 'Mow & edge', 85, 50, 'Weekly', jai),
    book(0, 'Mick Delaney', 'Lawn mowing', 75, 45, 'Weekly', tess),
    book(0, 'Grace Liu', 'Garden tidy', 120, 75, 'Monthly (4w)', tess),
    book(0, 'Ingrid Solberg', 'Lawn mowing', 55, 40, 'Weekly', { ...tess, seasonOf: 16 }),

    book(1, 'Bulimba Dental', 'Car park & beds', 140, 60, 'Weekly', { startsAt: '07:15' }),
    book(1, 'George Papadakis', 'Lawn mowing', 65, 40, 'Fortnightly'),
    book(1, 'Nina Volkova', 'Mow & edge', 90, 55, 'Weekly'),
    book(1, 'Peter McAllister', 'Gutter cleaning', 220, 120, null),
    book(1, 'Kylie Tran', 'Lawn mowing', 70, 45, 'Weekly', jai),
    book(2, 'Frank & Noelene Dwyer', 'Lawn mowing', 60, 40, 'Weekly'),
    book(2, 'Chloe Rennick', 'Pressure washing', 260, 150, null),
    book(2, 'Arthur Simcoe', 'Yard maintenance', 98, 60, 'Fortnightly', tess),
    book(3, 'Samuel Adeyemi', 'Mow & edge', 85, 50, 'Weekly', { worker: null }),
    book(3, 'Ruth Abernethy', 'Hedge trimming', 150, 75, null),
    book(3, 'Lakshmi Pillai', 'Lawn mowing', 75, 45, 'Fortnightly', jai),
    book(3, 'Little Gums Childcare', 'Garden tidy', 130, 75, 'Monthly (4w)', jai),
    book(4, 'Amelia Wright', 'Gutter cleaning', 190, 105, null),
    book(4, 'Bulimba Dental', 'Hedge trimming', 240, 120, null),
    book(5, 'Sophie Nguyen', 'Hedge trimming', 130, 60, null, { startsAt: '09:30' }),

    book(-1, 'Ruth Abernethy', 'Lawn mowing', 60, 40, 'Weekly'),
    book(-1, 'Little Gums Childcare', 'Play yard', 150, 80, 'Weekly', { helper: 'Tess' }),
    book(-1, 'Dennis Okafor', 'Green waste', 90, 45, null, jai),
    book(-1, 'Grace Liu', 'Lawn mowing', 70, 45, 'Fortnightly', jai),
    book(-2, 'Peter McAllister', 'Lawn mowing', 65, 40, 'Weekly'),
    book(-2, 'Chloe Rennick', 'Mow & edge', 85, 50, 'Fortnightly', tess),
  ],
  US: [
    book(0, 'Emily Kowalski', 'Lawn mowing', 55, 40, 'Weekly'),
    book(0, 'Hannah & Cole Sutter', 'Mow & edge', 70, 50, 'Weekly', { seasonOf: 26, seasonDone: 9 }),
    book(0, 'Rosa Delgado', 'Hedge trimming', 140, 75, null),
    book(0, 'Walt Jorgensen', 'Lawn mowing', 50, 35, 'Fortnightly', { worker: 'Luis' }),
    book(1, 'Gaylord Street Bakery', 'Patio & planters', 95, 45, 'Weekly', { startsAt: '06:30' }),
    book(-1, 'Marcus Reed', 'Lawn mowing', 60, 45, 'Weekly', { worker: 'Luis' }),
  ],
  UK: [
    book(0, 'Eleanor Marsh', 'Lawn & borders', 45, 60, 'Fortnightly'),
    book(0, 'Fiona & Alan Tregear', 'Lawn mowing', 30, 40, 'Weekly'),
    book(0, 'Imran Qureshi', 'Hedge trimming', 85, 90, null, { worker: 'Molly' }),
    book(1, 'Logan Road Church Hall', 'Grounds', 70, 90, 'Weekly'),
    book(-1, 'Beatrix Holloway', 'Lawn mowing', 35, 45, 'Weekly', { worker: 'Molly' }),
  ],
};

/** Visits that did not go as planned, by client and day. An empty entry means that the visit isn't paid yet. */
export const OFF_PLAN_VISITS: Record<string, { status?: Row<'jobs'>['status']; skip_reason?: string }> = {
  'George Papadakis -13': {},
  'Ruth Abernethy -8': { status: 'skipped', skip_reason: 'Client Request' },
  'Grace Liu -1': { status: 'skipped', skip_reason: 'No Access' },
  'Peter McAllister -2': { status: 'pending' },
};

type Work = Record<Region, { client: string; work: string; price: number }[]>;

/** Offers that were accepted yesterday. */
export const ACCEPTED_QUOTES: Work = {
  AU: [{ client: 'Samuel Adeyemi', work: 'New front garden beds', price: 1480 }],
  US: [],
  UK: [],
};

export const OPEN_QUOTES: Work = {
  AU: [
    { client: 'Bulimba Dental', work: 'Replant the car park hedge', price: 860 },
    { client: 'Sophie Nguyen', work: 'Raised veggie beds, 2 of 3 m', price: 640 },
  ],
  US: [],
  UK: [],
};

/** Weekly seasons that begin in ten days, if the client accepts. The price is that of a visit. */
export const SEASON_OFFERS: Record<Region, (Work[Region][number] & { visits: number })[]> = {
  AU: [],
  US: [{ client: 'Rosa Delgado', work: 'Lawn mowing', price: 60, visits: 20 }],
  UK: [],
};

/** Invoices that belong to no visit, and are owed. */
export const INVOICES_WITHOUT_VISIT: Work = {
  AU: [
    { client: 'Little Gums Childcare', work: 'Playground mulch, 3 m³, delivered', price: 264 },
    // More than the limit of her AutoPay
    { client: 'Sophie Nguyen', work: 'Turf for the front lawn, 12 m², delivered', price: 228 },
  ],
  US: [],
  UK: [],
};

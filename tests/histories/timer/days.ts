import * as fc from 'fast-check';
import type { MapPoint } from '@/scheduling/mapPoint';
import { haversineM } from '@/scheduling/route';
import { at } from '../../support/timerPhone.ts';

// A day of work: who was where when, and how the phone told of it.

/** In metres north and east of the business's own address. */
const PLACES = {
  home: [0, 0],
  shops: [8000, 8000],
  road: [2000, -7000],
  // Clients, each with a job of the day and one of the next
  Ann: [3000, 0],
  Ben: [0, 4000],
  // Neighbours, whose fences touch
  Cal: [-5000, 0],
  Dot: [-5000, 220],
  // Next door to home
  Hal: [110, 0],
  // Neighbours within each other's fence
  Ida: [-3000, -4000],
  Joe: [-2890, -4000],
  // Clients of the next day. Kim lives next door to Ben.
  Eve: [-7000, 6000],
  Kim: [100, 4000],
} as const;
export type Place = keyof typeof PLACES;
export const CLIENTS = ['Ann', 'Ben', 'Cal', 'Dot', 'Hal', 'Ida', 'Joe'] as const;
export const ALL_CLIENTS = [...CLIENTS, 'Eve', 'Kim'] as const;

const HOME = { lat: -33.9, lng: 151.2 };
export function pointOf(place: Place): MapPoint {
  const [north, east] = PLACES[place];
  return { lat: HOME.lat + north / 111_195, lng: HOME.lng + east / 92_290 };
}

/** How the phone reports a crossing, in seconds after it. */
export interface Report {
  late: number;
  /** Seconds after the first report */
  again?: number;
  /** If the phone crosses several fences, it reports those of the next day first. */
  isReversed: boolean;
}

interface Stop {
  place: Place;
  /** Minutes from the place before */
  drive: number;
  minutes: number;
  arrival: Report;
  departure: Report;
  /** The phone misses the departure. */
  isLost: boolean;
  hasSignal: boolean;
  /** Before leaving */
  tapsDone: boolean;
  /** Minutes after the arrival. Opening the app sets all fences anew, and each is reported again. */
  opensApp?: number;
  /** The phone is off for a moment, and doesn't report its place again. */
  restarts: boolean;
}

export interface Day {
  stops: Stop[];
  /** Departures take effect at once if the phone's position proves them. */
  provesExits: boolean;
  /** The phone is off from the last stop until it is opened at the end. */
  goesFlat: boolean;
  /** When the phone is opened at last: in the evening or the next morning */
  isOvernight: boolean;
}

/** Shorter than any stay or absence that counts. */
const seconds = fc.integer({ min: 0, max: 170 });
const rarely = fc.integer({ min: 0, max: 4 }).map((number) => number === 4);
const report = fc.record({
  late: seconds,
  again: fc.option(seconds, { nil: undefined }),
  isReversed: fc.boolean(),
});

export const days: fc.Arbitrary<Day> = fc.record({
  stops: fc.array(
    fc.record({
      place: fc.constantFrom<Place[]>('home', 'shops', 'Ann', 'Ben', 'Cal', 'Dot', 'Hal', 'Ida', 'Eve'),
      drive: fc.integer({ min: 2, max: 30 }),
      minutes: fc.integer({ min: 10, max: 110 }),
      arrival: report,
      departure: report,
      isLost: rarely,
      hasSignal: fc.boolean(),
      tapsDone: rarely,
      // Within three minutes the phone may not have noticed the arrival.
      opensApp: fc.option(fc.constantFrom(0.5, 1, 2, 8), { nil: undefined }),
      restarts: rarely,
    }),
    { minLength: 1, maxLength: 5 },
  ),
  provesExits: fc.boolean(),
  goesFlat: fc.boolean(),
  isOvernight: fc.boolean(),
});

export const START = Date.parse(at('07:00'));
export const MINUTE = 60_000;
/** Of each job, in minutes */
export const BOOKED = 45;

export interface Stay extends Stop {
  from: number;
  to: number;
  /** A visit that the phone can notice */
  isVisit: boolean;
  /** False if the worker comes back after Done, or comes a day early: they only chat. */
  isPaid: boolean;
  /** Between which times the recorded departure must lie */
  until: [earliest: number, latest: number];
  /** Nothing tells when the worker left for good. */
  isLast: boolean;
}

/** What happened. Departures are only lost, and Done is only tapped, where just one result is right. */
export function staysOf(day: Day): Stay[] {
  const stops = day.stops
    // A worker who comes back to Ida may be there for her neighbour.
    .filter(({ place }, i, all) => place !== 'Ida' || all.findIndex((stop) => stop.place === place) === i)
    .filter(({ place }, i, all) => place !== all[i - 1]?.place);
  let time = START;
  const done = new Set<Place>();
  const stays = stops.map((stop, i): Stay => {
    const from = time + stop.drive * MINUTE;
    time = from + stop.minutes * MINUTE;
    const isVisit = ['Ann', 'Ben', 'Cal', 'Dot', 'Ida', 'Eve'].includes(stop.place);
    const isPaid = isVisit && stop.place !== 'Eve' && !done.has(stop.place);
    const isFirst = !stops.slice(0, i).some(({ place }) => place === stop.place);
    const isFlat = day.goesFlat && i === stops.length - 1;
    const tapsDone = stop.tapsDone && isFirst && !isFlat && ['Ann', 'Ben', 'Ida'].includes(stop.place);
    if (tapsDone) done.add(stop.place);
    const isLost = stop.isLost || isFlat;
    const opensApp = stop.hasSignal && isVisit && !isFlat ? stop.opensApp : undefined;
    const restarts = stop.restarts && stop.minutes > 40;
    const more = { isLost, tapsDone, opensApp, restarts, isLast: false };
    return { ...stop, ...more, from, to: time, until: [time, time], isVisit, isPaid };
  });
  return stays.map((stay, i) => {
    const { place, from, to } = stay;
    const later = stays.slice(i + 1).filter(({ isVisit }) => isVisit);
    const [next] = later;
    const booked = from + BOOKED * MINUTE;
    if (!stay.isVisit || !stay.isLost) return { ...stay, isLost: false };
    if (!next) return { ...stay, until: [booked, booked], isLast: true };

    const isNeighbour = haversineM(pointOf(next.place), pointOf(place)) <= 300;
    const minutes = (next.from - from) / MINUTE;
    const isFar = !isNeighbour && minutes > 240;
    const isClear =
      next.isPaid &&
      Math.abs(minutes - 240) > 5 &&
      // If the app is opened right after the arrival, it may hear of the departure after all.
      !(next.opensApp! < 3) &&
      // A worker who comes back from a neighbour may never have left.
      !(isNeighbour && later.some((visit) => visit.place === place));
    if (!isClear || next.place === place) return { ...stay, isLost: false };
    return { ...stay, until: isFar ? [booked, booked] : [to, next.from] };
  });
}

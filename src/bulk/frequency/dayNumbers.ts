// The planner steps through thousands of dates. It counts days as numbers, since date objects of the Temporal polyfill
// are too slow for that.

const DAY_MS = 86_400_000;
const THURSDAY = 4;

/** Days since 1 January 1970. */
export const dayNumber = (date: string): number => Date.parse(date) / DAY_MS;

export const dateOf = (day: number): string => new Date(day * DAY_MS).toISOString().slice(0, 10);

/** 0 is Sunday. */
export const weekdayOf = (day: number): number => (day + THURSDAY) % 7;

import type { PayRates } from '@/core/teamDirectory';
import { mustClockIn } from '@/hours/clockEntry';
import type { CrewTimes } from '@/hours/crewTimes';
import { workOf } from '@/hours/crewRows';
import type { HomeJob } from '@/run/home/types';
import type { ShiftHours } from '@/hours/crewShiftHours';

export interface CrewDayTimes {
  /** Leaves out shifts of a past day that are still open */
  shiftHours: ShiftHours;
  formerStays: CrewTimes['formerStays'];
  clockedIn: ReadonlySet<string>;
  /** Empty for a viewer who may not see pay */
  rates: PayRates;
}

export type CrewDayRow = ReturnType<typeof crewDayRows>[number];

/** A row for each member who has one of the day's jobs, helps on one, or worked at one that was moved or given away. */
export const crewDayRows = (
  dayJobs: readonly HomeJob[],
  names: ReadonlyMap<string, string>,
  clock: CrewDayTimes,
) =>
  [...names].flatMap(([id, name]) => {
    const { credited, hasPart, done, shiftHours, margin } = workOf(id, dayJobs, clock);
    if (!hasPart) return [];
    const missing = mustClockIn(id) && shiftHours === null && !clock.clockedIn.has(id);
    return { id, name, done, total: credited.length, shiftHours, margin, missing };
  });

/** Whether the dearest and the cheapest of a day's jobs deserve a second look. */
export const hasPriceOutlier = (lowest: number, highest: number, jobCount: number): boolean =>
  jobCount >= 3 && Number.isFinite(lowest) && Number.isFinite(highest) && lowest !== highest;

export function priceSpread(dayJobs: readonly HomeJob[]) {
  const done = dayJobs.filter(({ status }) => status === 'completed').sort((a, b) => a.price - b.price);
  const [lowest, highest] = [done[0], done.at(-1)];
  return lowest && highest && hasPriceOutlier(lowest.price, highest.price, done.length)
    ? { lowest, highest }
    : null;
}

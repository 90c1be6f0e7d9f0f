import { totalMinutes } from '../../supabase/functions/_shared/minutesOrUsual';
import { isoDayWeekday } from '@/core/businessDay';
import { isOneOf, SKIPPED_STATUSES } from '@/core/states';
import { getDayCapacity, getMaxMinutesForDay, type MinutesByWeekday, type DayCapacity } from './capacity';
import { cachedRoadSeconds } from './roadTravel';
import { isInFilter, type PersonFilter } from './runLead';
import { compareRunOrder } from './runOrder';
import type { RunEntry } from './runStops';
import { estimateTravelMinutes, getTravel, isPlaced, type MaybePlaced } from './travel';

/** What a day's jobs take, in minutes. */
export interface RunWorkload {
  workMinutes: number;
  /** Not rounded */
  travelMinutes: number;
  totalMinutes: number;
  /** Drives from or to an unknown place */
  estimatedLegs: number;
  /** The total of each worker's run */
  runMinutes: number[];
}

export interface WorkloadEntry extends RunEntry {
  archived?: boolean | null;
  assigned_to?: string | null;
  helper_id?: string | null;
}

/** Each worker drives a run of their own. `fallbackAssignee` also does the unassigned jobs. */
export function getRunWorkload(
  jobs: readonly WorkloadEntry[],
  home?: MaybePlaced | null,
  fallbackAssignee?: string | null,
): RunWorkload {
  const counted = jobs.filter((job) => !job.archived && !isOneOf(SKIPPED_STATUSES, job.status));
  const runs = new Map<string, WorkloadEntry[]>();
  for (const job of counted) {
    const worker = job.assigned_to || fallbackAssignee || '';
    runs.set(worker, [...(runs.get(worker) ?? []), job]);
  }
  const timed = [...runs.values()].map((run) => {
    const legs = legsOf(run, home);
    const work = totalMinutes(run);
    return { legs, work, travel: sum(legs.map(({ mins }) => mins)) };
  });
  const workMinutes = sum(timed.map(({ work }) => work));
  const travelMinutes = sum(timed.map(({ travel }) => travel));
  return {
    workMinutes,
    travelMinutes,
    totalMinutes: workMinutes + travelMinutes,
    estimatedLegs: timed.flatMap(({ legs }) => legs).filter(({ isFallback }) => isFallback).length,
    runMinutes: timed.map(({ work, travel }) => work + travel),
  };
}

/**
 * How full a day is if each worker has `maxMinutes`. One run that is too long makes it overtime, even if another worker
 * has time left.
 */
export function capacityOfRuns({ totalMinutes, runMinutes }: RunWorkload, maxMinutes: number): DayCapacity {
  const day = getDayCapacity(totalMinutes, maxMinutes * Math.max(1, runMinutes.length));
  const longest = Math.max(0, ...runMinutes);
  if (longest <= maxMinutes) return day;
  const { phrase, color } = getDayCapacity(longest, maxMinutes);
  return { ...day, phrase, color };
}

const sum = (minutes: number[]) => minutes.reduce((total, more) => total + more, 0);

/** The drives of a run, out from home and back */
function legsOf(run: WorkloadEntry[], home?: MaybePlaced | null) {
  const visits = run.filter((job) => !job.is_block).sort(compareRunOrder);
  const stops = [home, ...visits, ...(visits.length && isPlaced(home) ? [home] : [])];
  return stops.slice(1).map((stop, index) => legBetween(stops[index], stop));
}

function legBetween(from?: MaybePlaced | null, to?: MaybePlaced | null) {
  const seconds = cachedRoadSeconds(from, to);
  return seconds === null
    ? getTravel(from?.lat, from?.lng, to?.lat, to?.lng)
    : { mins: seconds / 60 + estimateTravelMinutes(0), isFallback: false };
}

/** How full a day is for the people whose jobs are shown */
export function getHomeDayCapacity(
  date: string,
  jobs: readonly WorkloadEntry[],
  capacityByWeekday: MinutesByWeekday | null | undefined,
  home: MaybePlaced | null | undefined,
  fallbackAssignee: string | null | undefined,
  crewFilter?: PersonFilter,
): DayCapacity {
  const shown = jobs.filter((job) => inHomeCrewScope(job, crewFilter));
  // Jobs at which a member helps are part of their run.
  const runs = crewFilter ? shown.map((job) => ({ ...job, assigned_to: crewFilter })) : shown;
  return capacityOfRuns(
    getRunWorkload(runs, home, fallbackAssignee),
    getMaxMinutesForDay(capacityByWeekday, isoDayWeekday(date)),
  );
}

export const inHomeCrewScope = isInFilter;

import { getBusinessToday } from '@/core/businessDay';
import { getCachedBusinessId, getCachedUserId, isOperator } from '@/core/identity';
import { withTimeout } from '@/core/net';
import { isToDo } from '@/jobs/status';
import { DEFAULT_DAY_START, minutesToTimeStr } from '@/scheduling/clock';
import { lastPlaceOf } from '@/scheduling/runStops';
import { calculateRunTimes } from '@/scheduling/runTimes';
import type { MaybePlaced } from '@/scheduling/travel';
import { isBegun } from '@/timer/steps';
import { businessClock } from '../templates/arrivalText';
import { fetchProfile, fetchRunVisits } from './notifyData';
import { isInRunOf } from './visitTimes';

const READ_MS = 3000;

/**
 * When the crew gets to a visit of today, "HH:MM", if it drives on without a break, also before an appointment. Null when
 * the run can't be read.
 */
export async function startToTell(visitId: string): Promise<string | null> {
  const businessId = getCachedBusinessId();
  if (!businessId) return null;
  const reads = Promise.all([fetchRunVisits(businessId, [getBusinessToday()]), fetchProfile(businessId)]);
  const [visits, profile] = await withTimeout(reads, READ_MS).catch(() => []);
  const visit = visits?.find(({ id }) => id === visitId);
  if (!visits || !visit || !profile) return null;

  const { default_start_time, home_lat: lat, home_lng: lng, tzid } = profile;
  const { todayKey: date, nowMinutes } = businessClock(tzid);
  // Of a run in which they only help, crew can't read what comes first. They get there on their own.
  const worked = isOperator() ? { ...visit, assigned_to: getCachedUserId() } : visit;
  const run = visits.filter((stop) => isInRunOf(worked, stop));
  const timed = (start: string, stops: typeof run, place: MaybePlaced = { lat, lng }) =>
    calculateRunTimes(stops, start, null, place, { date, tzid, freeFrom: nowMinutes });
  const planned = timed(default_start_time || DEFAULT_DAY_START, run);
  const isLate = planned.some((stop) => isToDo(stop) && !isBegun(stop) && stop.soonest_min < nowMinutes);
  const times = isLate
    ? timed(minutesToTimeStr(nowMinutes), run.filter(isToDo), lastPlaceOf(run, { date, tzid }) ?? undefined)
    : planned;
  const start = times.find(({ id }) => id === visitId)?.soonest_min;
  return start === undefined ? null : minutesToTimeStr(Math.floor(start));
}

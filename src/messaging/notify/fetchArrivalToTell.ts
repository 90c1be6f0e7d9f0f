import { getBusinessToday, resolveBusinessTz } from '@/core/businessDay';
import { getCachedBusinessId, getCachedUserId, isOperator } from '@/core/identity';
import { withTimeout } from '@/core/net';
import { isToDo } from '@/jobs/status';
import { timeRun } from '@/scheduling/dayRun';
import { DEFAULT_DAY_START, minutesToTimeStr } from '@/core/clock';
import { compareRunOrder } from '@/scheduling/runOrder';
import { lastBegunIn, readStop } from '@/scheduling/runStops';
import { businessClock } from '../templates/arrivalText';
import { fetchProfile, fetchRunVisits } from './notifyData';
import { isInRunOf } from './visitTimes';

const READ_MS = 3000;

/**
 * When the crew gets to a visit of today, "HH:MM", if it drives on without a break, also before an appointment. Null when
 * the run can't be read.
 */
export async function fetchArrivalToTell(visitId: string): Promise<string | null> {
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
  const run = visits.filter((stop) => isInRunOf(worked, stop)).sort(compareRunOrder);
  const startTime = default_start_time || DEFAULT_DAY_START;
  const clock = {
    date,
    tzid: resolveBusinessTz(tzid),
    startTime,
    anchorTime: null,
    home: { lat, lng },
    nowMinutes,
  };
  const last = lastBegunIn(run.map((stop) => readStop(stop, clock)));
  // The first client after that is told as we set off to them: what came before was put off, or done and not ticked off.
  const isNext = run.find((stop, place) => place > last && isToDo(stop)) === visit;
  const left = isNext ? run.filter((stop, place) => place >= last || !isToDo(stop)) : run;
  const stop = timeRun(left, false, clock).find(({ id }) => id === visitId);
  return stop
    ? minutesToTimeStr(Math.floor(Math.max(stop.soonest_min, nowMinutes + stop.travel_time)))
    : null;
}

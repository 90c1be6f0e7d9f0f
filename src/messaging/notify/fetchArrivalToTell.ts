import { getBusinessToday, resolveBusinessTz } from '@/core/businessDay';
import { getCachedBusinessId, getCachedUserId, isOperator } from '@/core/identity';
import { withTimeout } from '@/core/net';
import { ANCHOR_KEY_START } from '@/core/offline/caches';
import { isToDo } from '@/jobs/status';
import { isBegun } from '@/jobs/times/steps';
import { storage } from '@/platform/storage';
import { unassignedDoneBy, timeRun } from '@/scheduling/dayRun';
import { DEFAULT_DAY_START, minutesToTimeStr } from '@/core/clock';
import { runLeadOf } from '@/scheduling/runLead';
import { compareRunOrder } from '@/scheduling/runOrder';
import { lastBegunIndex, readStop } from '@/scheduling/runStops';
import { businessClock } from '../templates/arrivalText';
import { fetchProfile, fetchRunVisits } from './notifyData';
import { isInRunOf } from './visitTimes';

const READ_MS = 3000;

/** The soonest time ("HH:MM") at which the crew comes to a visit of today. Null if it is unknown. */
export async function fetchArrivalToTell(visitId: string): Promise<string | null> {
  const businessId = getCachedBusinessId();
  if (!businessId) return null;
  const reads = Promise.all([
    fetchRunVisits(businessId, [getBusinessToday()]),
    fetchProfile(businessId),
    storage.get(ANCHOR_KEY_START + getBusinessToday()).catch(() => null),
  ]);
  const [visits, profile, anchorTime = null] = await withTimeout(reads, READ_MS).catch(() => []);
  const visit = visits?.find(({ id }) => id === visitId);
  if (!visits || !visit || !profile) return null;

  const { default_start_time, home_lat: lat, home_lng: lng, tzid } = profile;
  const { todayKey: date, nowMinutes } = businessClock(tzid);
  // A visit can be assigned to one member, with another as helper. The helper can't read the other's run, so the visit
  // is timed as a part of the helper's own run.
  const worked = isOperator() ? { ...visit, assigned_to: getCachedUserId() } : visit;
  const run = visits.filter((stop) => isInRunOf(worked, stop)).sort(compareRunOrder);
  const startTime = default_start_time || DEFAULT_DAY_START;
  const clock = {
    date,
    tzid: resolveBusinessTz(tzid),
    startTime,
    anchorTime,
    home: { lat, lng },
    nowMinutes,
  };
  const last = lastBegunIndex(run.map((stop) => readStop(stop, clock)));
  // Crew members who text their next client are on their way there. So the arrival time leaves out earlier visits that
  // nobody has begun. If the owner or the office texts the client, these visits are included.
  const isNext = isOperator() && run.find((stop, place) => place > last && isToDo(stop)) === visit;
  const left = isNext ? run.filter((stop) => stop === visit || !isToDo(stop) || isBegun(stop)) : run;
  const lead = runLeadOf(worked);
  const stops = [...left, ...unassignedDoneBy(visits, lead)];
  const stop = timeRun(stops, lead === getCachedUserId(), clock).find(({ id }) => id === visitId);
  return stop
    ? minutesToTimeStr(Math.floor(Math.max(stop.soonest_min, nowMinutes + stop.travel_time)))
    : null;
}

import { getBusinessDateOffset, isIsoDay } from '@/core/businessDay';
import { isMissingFunctionError } from '@/core/dbErrors';
import { logger } from '@/core/logging/logger';
import { messageOf } from '@/core/net';
import { sendWaitingTaps } from '@/jobs/writes/writeOnline';
import { storage } from '@/platform/storage';
import { fetchNewestVisits } from '../automation/automationData';
import { automationAllowed } from '../eventQueue';
import { instantOf, MINUTE_MS, type VisitLog } from '@/jobs/times/timerRules';
import { currentScope, isCurrent, type Scope } from '../store/lists';
import { notifyAutoClock } from './autoClockChanges';
import { clockDayKey } from './clockDay';
import { type ClockedVisit, groupVisitsByShift, type ShiftSpan } from './shiftSpans';
import { fetchShiftDays, fetchVisitedJobIds, type TimerMember, mergeIntoShift } from './syncData';

// A member's visits also clock them on and off for the day.

const offKey = (userId: string) => `AUTOCLOCK_DISABLED_${userId}`;
const sinceKey = (userId: string) => `AUTOCLOCK_SINCE_${userId}`;

export const isAutoClockEnabled = async (userId?: string | null): Promise<boolean> =>
  !!userId && (await storage.get(offKey(userId)).catch(() => null)) !== '1';

export async function setAutoClockEnabled(userId: string, enabled: boolean): Promise<void> {
  if (enabled) {
    // Store today's date before switching the clock on. Otherwise, if the app is killed in between, the clock could add
    // visits from days on which it was off.
    await storage.set(sinceKey(userId), clockDayKey(new Date()));
    await storage.remove(offKey(userId));
  } else {
    await storage.set(offKey(userId), '1');
  }
  logger.logEvent(enabled ? 'autoclock_enabled' : 'autoclock_disabled');
}

/**
 * The day since which the automatic clock is on: `backfillAutoClock` adds no earlier visits. Today, if none is stored.
 */
export async function getAutoClockSince(userId: string): Promise<string> {
  const today = clockDayKey(new Date());
  try {
    const since = await storage.get(sinceKey(userId));
    if (isIsoDay(since)) return since;
    await storage.set(sinceKey(userId), today);
  } catch {
    // The next call asks again.
  }
  return today;
}

type Gate = () => Promise<boolean>;

/** Adds the member's visits to their shifts until `gate` returns false. Returns how many days may have changed. */
export async function applyAutoClock(
  userId: string,
  visits: readonly VisitLog[],
  businessId = userId,
  gate?: Gate,
): Promise<number> {
  const own = visits.filter(({ workerId }) => workerId === userId);
  if (!own.length || !(await isAutoClockEnabled(userId))) return 0;
  await getAutoClockSince(userId);
  const counted = await thoseForWork(own);
  return mergeSpans({ user: userId, business: businessId }, groupVisitsByShift(counted), gate);
}

async function thoseForWork(visits: readonly VisitLog[]): Promise<ClockedVisit[]> {
  if (!visits.length) return [];
  // A job may have been marked as done offline. Send that first, as the backend leaves out visits that begin after a
  // job was done.
  await sendWaitingTaps([...new Set(visits.map(({ jobId }) => jobId))]);
  const days = await fetchShiftDays(visits);
  return visits.flatMap((visit, place) => (days[place] ? { ...visit, day: days[place] } : []));
}

let isMissingLogged = false;
/** Each day's shift as the backend last returned it, by member and day. */
const knownShifts = new Map<string, string>();

async function mergeSpans(
  member: TimerMember,
  spans: readonly ShiftSpan[],
  gate: Gate = async () => true,
): Promise<number> {
  let days = 0;
  try {
    for (const span of spans) {
      if (!(await gate())) break;
      if (await changesShift(member, span)) days += 1;
    }
  } catch (failure) {
    if (!isMissingFunctionError(failure, 'auto_clock_merge')) throw failure;
    if (!isMissingLogged) logger.logEvent('autoclock_unavailable', { code: Object(failure).code });
    isMissingLogged = true;
  } finally {
    // Report these days even if a later one failed: the next run no longer counts them as changed.
    if (days) {
      logger.logEvent('autoclock_merged', { days });
      notifyAutoClock(member.user);
    }
  }
  return days;
}

async function changesShift({ user, business }: TimerMember, span: ShiftSpan): Promise<boolean> {
  const shifts = await mergeIntoShift({ user, business }, span).catch((failure) => {
    if (Object(failure).code !== '22023') throw failure;
    logger.logEvent('autoclock_rejected', { day: span.day });
    return [];
  });
  const shift = shifts.find(({ user_id, business_id }) => user_id === user && business_id === business);
  if (!shift) return false;
  const { id, clock_in, clock_out, source, auto_clock_out } = shift;
  const key = `${business}:${user}:${span.day}`;
  const state = JSON.stringify([id, clock_in, clock_out, source, auto_clock_out]);
  const isNews = knownShifts.get(key) !== state;
  knownShifts.set(key, state);
  return isNews;
}

const LEAST_PAUSE_MS = 30 * MINUTE_MS;
const LOOK_BACK_MS = 96 * 60 * MINUTE_MS;
const BACKFILL_CALL_MS = 15_000;
const lastBackfills = new Map<string, number>();

/**
 * Adds the visits of today and the two days before to the member's shifts, in case an earlier sync didn't. Runs at most
 * every half hour, and never throws.
 */
export async function backfillAutoClock(now = Date.now()): Promise<number> {
  const member = currentScope();
  // With `abs`, a phone's clock that was set back doesn't block this.
  if (!member || Math.abs(now - (lastBackfills.get(member.key) ?? -Infinity)) < LEAST_PAUSE_MS) return 0;
  lastBackfills.set(member.key, now);
  try {
    const days = await backfill(member, now);
    if (days) logger.logEvent('autoclock_backfilled', { days });
    return days;
  } catch (failure) {
    logger.logEvent('autoclock_backfill_fail', { error: messageOf(failure).slice(0, 80) || 'unknown' });
    return 0;
  }
}

async function backfill(member: Scope, now: number): Promise<number> {
  const { user, business } = member;
  if (!(await isAutoClockEnabled(user)) || !(await automationAllowed())) return 0;
  const today = clockDayKey(new Date(now));
  const since = await getAutoClockSince(user);
  const days = [0, -1, -2]
    .map((offset) => getBusinessDateOffset(today, offset))
    .filter((day) => day >= since);
  if (!days.length) return 0;

  const from = now - LOOK_BACK_MS;
  const jobIds = await fetchVisitedJobIds(business, user, from);
  const visits = (await fetchNewestVisits(jobIds, BACKFILL_CALL_MS))
    .filter(
      (visit) =>
        visit.worker_id === user &&
        // "manual" stays come from a job's timer, not from recorded arrivals and departures.
        visit.source === 'auto' &&
        !visit.ignored &&
        instantOf(visit.arrived_at) >= from,
    )
    .map((visit): VisitLog => ({
      jobId: visit.job_id,
      workerId: user,
      arrivedAt: visit.arrived_at,
      departedAt: visit.departed_at,
      source: 'auto',
      ...(visit.inferred_exit && { inferredExit: true }),
    }));
  const spans = groupVisitsByShift(await thoseForWork(visits));
  const isStillOn = async () => (await automationAllowed()) && isCurrent(member);
  return mergeSpans(
    member,
    spans.filter(({ day }) => days.includes(day)),
    isStillOn,
  );
}

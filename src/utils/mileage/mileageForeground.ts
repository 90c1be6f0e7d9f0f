import { MILEAGE_ENABLED } from '@/app/menu/switches';
import { daysFrom, getBusinessDateOffset, getIsoDateInTz } from '@/core/businessDay';
import { getCachedCountry, getCachedRole } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { storage } from '@/platform/storage';
import { currentScope, isCurrent } from '@/timer/store/lists';
import { loadMileageContext } from './context';
import { isMileageCountry } from './country';
import { drainMileageFences } from './fenceInbox';
import { checkMileageHealth, realHealthDeps } from './health';
import { canManageMileage } from './member';
import { MAX_REBUILD_DAYS, rebuildMileageDays } from './rebuild';
import { prepareRecorderForeground, readRecordedLegs, sweepRecorder } from './recorder/control';
import { takeRecorderDiags } from './recorder/diagnostics';
import { isRecorderInBuild } from './recorder/gate';
import { armForToday } from './recorderDay';
import { LAST_REBUILD_KEY, REBUILD_RETRY_KEY } from './recorderKeys';
import type { MileageContext } from './records';

// While the app is in front, the recorder can be started and armed, and the log catches up on the last days.

const DRAIN_MS = 1500;
const REBUILD_EVERY_MS = 60 * 60_000;
const REBUILD_RETRY_MS = 60_000;

/** Call it each time the app comes to the front. Never throws. */
export async function mileageForeground(): Promise<void> {
  await runMileageForeground().catch(() => {});
}

/**
 * Starts only the recorder, which can't wait. Call it when the app has started or somebody has signed in, and
 * `catchUpMileageLog` once the screens have loaded. Neither throws.
 */
export async function startMileageRecorder(): Promise<void> {
  await runMileageForeground(Date.now(), false).catch(() => {});
}

export async function catchUpMileageLog(): Promise<void> {
  await rebuildLastDays(Date.now(), loadMileageContext).catch(() => {}); // a later pass tries again
}

interface Pass {
  /** The member and the role for which it runs */
  member: string;
  result: Promise<boolean>;
}
let running: Pass | undefined;

/** Returns whether it rebuilt the trips of the last days. A call during a pass for the same member gets its result. */
export function runMileageForeground(now = Date.now(), withLog = true): Promise<boolean> {
  const member = `${currentScope()?.key} ${getCachedRole()}`;
  if (running?.member === member) return running.result;
  // Any running pass is for another member or role. This member's pass starts once it has ended.
  const earlier = running?.result.catch(() => {});
  const pass: Pass = { member, result: Promise.resolve(earlier).then(() => followForeground(now, withLog)) };
  running = pass;
  return pass.result.finally(() => {
    if (running === pass) running = undefined;
  });
}

async function followForeground(now: number, withLog: boolean): Promise<boolean> {
  if (!MILEAGE_ENABLED) return false;
  let loading: Promise<MileageContext> | undefined;
  const loadContext = () => (loading ??= loadMileageContext());
  await prepareRecorderForeground();
  await drainMileageFences(Date.now() + DRAIN_MS);
  const isRebuilt = withLog && (await rebuildLastDays(now, loadContext).catch(() => false)); // a later pass tries again
  await bringRecorderToFront(loadContext);
  await drainMileageFences(Date.now() + DRAIN_MS);
  await reportRecorderDiags();
  return isRebuilt;
}

const readMoment = async (key: string): Promise<number> => Number(await storage.get(key)) || 0;

async function rebuildLastDays(now: number, loadContext: typeof loadMileageContext): Promise<boolean> {
  const role = getCachedRole();
  if (!MILEAGE_ENABLED || !isMileageCountry(getCachedCountry()) || (role !== 'admin' && role !== 'office'))
    return false;
  // With `abs`, a last rebuild in the future doesn't block this one. The phone's clock may have been set back.
  if (Math.abs(now - (await readMoment(LAST_REBUILD_KEY))) < REBUILD_EVERY_MS) return false;
  const msToRetry = (await readMoment(REBUILD_RETRY_KEY)) - now;
  if (msToRetry > 0 && msToRetry <= REBUILD_RETRY_MS) return false;

  const scope = currentScope();
  const assertCurrent = (): void => {
    if (!scope || !isCurrent(scope)) throw new Error('mileage_foreground_interrupted');
  };
  await storage.set(REBUILD_RETRY_KEY, String(now + REBUILD_RETRY_MS));
  const ctx = await loadContext();
  assertCurrent();
  const hasLog = isMileageCountry(ctx.country) && canManageMileage(ctx) && !!ctx.settings;
  if (hasLog) {
    const first = getBusinessDateOffset(getIsoDateInTz(ctx.tz, new Date(now)), 1 - MAX_REBUILD_DAYS);
    const days = daysFrom(first, MAX_REBUILD_DAYS);
    const { failed } = await rebuildMileageDays(ctx, days, await readRecordedLegs(), { assertCurrent });
    if (failed) throw new Error('mileage_rebuild_incomplete');
  }
  assertCurrent(); // or these times would be stored for another member
  await storage.set(LAST_REBUILD_KEY, String(now));
  await storage.remove(REBUILD_RETRY_KEY);
  return hasLog;
}

async function bringRecorderToFront(loadContext: typeof loadMileageContext): Promise<void> {
  if (!isRecorderInBuild()) return;
  await sweepRecorder();
  await checkMileageHealth(realHealthDeps);
  await armForToday(loadContext).catch(() => {}); // the next pass tries again
}

/** Logs what became of attempts to record. */
async function reportRecorderDiags(): Promise<void> {
  const diags = await takeRecorderDiags().catch(() => []);
  for (const { outcome, via, detail = null, lagMs = null, at, appState } of diags) {
    logger.logEvent('mileage_gps_start', {
      outcome,
      via,
      detail,
      lag_ms: lagMs,
      at,
      recording_app_state: appState,
    });
  }
}

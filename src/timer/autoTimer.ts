import { getBusinessToday } from '@/core/businessDay';
import { getCachedRole, getCachedUserId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { pause } from '@/core/net';
import { getAppState } from '@/platform/appState';
import { storage } from '@/platform/storage';
import { settleNeighbourSplits } from './automation/settleSplits';
import {
  type AutoTimerStatus,
  getAutoTimerStatus,
  NOTHING_WATCHED,
  changeAutoTimerStatus,
} from './autoTimerStatus';
import { ENABLED_KEY } from './eventQueue';
import {
  autoTimerCapable,
  autoTimerDeliverySafe,
  autoTimerLocationAvailable,
  getPermissionState,
} from './fences/permission';
import { geofencesRegistered, occupiedTargets, stopGeofencing, syncGeofences } from './fences/registration';
import { buildTargets, type FenceTarget } from './fences/targets';
import { clearJobEndingNotice } from './jobEndingNotice';
import { forgetKilled, isKilled, refreshExitProofFlag } from './remoteSwitches';
import { MINUTE_MS } from '@/jobs/times/timerRules';
import { currentScope, isCurrent, type Scope } from './store/lists';
import { syncVisitCorrections } from './store/syncCorrections';
import { syncTimeLogs } from './sync/syncTimeLogs';

// Keeps the phone's geofences in step with the worker's jobs while the automatic timer is switched on. Each refresh
// checks several times whether the user has signed out or switched the timer off meanwhile.

/** The member for whom the fences were set. */
const WORKER_KEY = 'AUTOTIMER_WORKER_ID';
/** The member who had the timer on at sign-out, to switch it on again when they sign in. */
const RESTORE_KEY = 'AUTOTIMER_RESTORE_FOR';

const MAINTENANCE_MS = MINUTE_MS;
const LEAST_PAUSE_MS = MINUTE_MS;
const STUCK_MS = 90_000;
/** Phones lose fences now and then, so they are set again. */
const RENEWAL_MS = 120 * MINUTE_MS;
const DRAIN_PAUSE_MS = 5 * MINUTE_MS;
const SIGN_OUT_MS = 15_000;

type RefreshReason =
  | 'toggle-on'
  | 'toggle-off'
  | 'settings'
  | 'retry'
  | 'foreground'
  | 'background'
  | 'maintenance'
  | 'schedule-change'
  | 'mileage-on';
/** These refreshes run even if another has just run. */
const FORCED = new Set<RefreshReason>(['toggle-on', 'toggle-off', 'settings', 'retry']);

interface Refresh {
  reason: RefreshReason;
  startedAt: number;
  /** The member who was signed in when the refresh began, or null. */
  scope: Scope | null;
  epoch: number;
}

/** Rises when the user turns the timer on or off, or signs out. Work of an earlier epoch must not undo that. */
let epoch = 0;
let running: Refresh | null = null;
/** Whether a refresh was left out because the last one had only just set fences. */
let isOverdue = false;
let waiting: RefreshReason | null = null;
let signOuts = 0;
let maintaining: ReturnType<typeof setInterval> | undefined;
let drainedAt = 0;
let isStoppedAsUnsafe = false;

const NO_FENCES = { signature: null as string | null, day: null as string | null, at: 0 };
let registered = NO_FENCES;

/** Positive even if the phone's clock was set back. */
const timeSince = (at: number): number => Math.abs(Date.now() - at);

export const isAutoTimerEnabled = async (): Promise<boolean> =>
  (await storage.get(ENABLED_KEY).catch(() => null)) === '1';

/** Call `refreshAutoTimer` afterwards. */
export async function setAutoTimerEnabled(isOn: boolean): Promise<void> {
  epoch += 1;
  await storage.remove(RESTORE_KEY).catch(() => {});
  await storage.set(ENABLED_KEY, isOn ? '1' : '0');
  if (!isOn) await clearJobEndingNotice();
  logger.logEvent(isOn ? 'autotimer_enabled' : 'autotimer_disabled');
}

const switchOffSilently = (): Promise<void> => storage.set(ENABLED_KEY, '0').catch(() => {});

/** Brings the fences in line with the worker's jobs. Never throws: the status tells what went wrong. */
export async function refreshAutoTimer(reason: RefreshReason): Promise<void> {
  if (!autoTimerCapable() || signOuts) return;
  const isForced = FORCED.has(reason);
  if (running) {
    const ms = timeSince(running.startedAt);
    if (ms < STUCK_MS) {
      if (isForced) waiting = reason;
      return;
    }
    logger.logEvent('autotimer_refresh_stuck', { reason, ms });
  }
  const isNewDay = registered.day !== null && registered.day !== getBusinessToday();
  const mayWait = !isForced && !isNewDay && reason !== 'background';
  isOverdue = mayWait && timeSince(registered.at) < LEAST_PAUSE_MS;
  if (isOverdue) return;

  const refresh: Refresh = { reason, startedAt: Date.now(), scope: currentScope(), epoch };
  running = refresh;
  try {
    await updateFences(refresh, isForced);
  } catch {
    if (isLatest(refresh)) forgetSignature();
    report(refresh, { state: 'error' });
  }
  if (!isLatest(refresh)) return;
  // If the timer is off, leave the sending to `keepMaintaining`, a minute later: then the app's start makes fewer
  // requests.
  if (isOwn(refresh) && getAutoTimerStatus().state !== 'off') void drainTimers();
  running = null;
  const next = waiting;
  waiting = null;
  if (next) void refreshAutoTimer(next);
}

const isLatest = (refresh: Refresh): boolean => refresh === running;
/** Whether it is the latest refresh, and the same member is still signed in. */
const isOwn = (refresh: Refresh): boolean => isLatest(refresh) && !!refresh.scope && isCurrent(refresh.scope);

const forgetSignature = (): void => void (registered = { ...registered, signature: null });

/** Ignores the news of a refresh that a later one has replaced. */
function report(refresh: Refresh, news: Partial<AutoTimerStatus>): void {
  if (isLatest(refresh)) changeAutoTimerStatus(news);
}

async function stopWatching(refresh: Refresh, news: Partial<AutoTimerStatus>): Promise<void> {
  if (!isLatest(refresh)) return;
  forgetSignature();
  await stopGeofencing();
  report(refresh, news);
}

async function updateFences(refresh: Refresh, isForced: boolean): Promise<void> {
  const { reason, scope } = refresh;
  keepMaintaining();
  if (!(await autoTimerDeliverySafe())) {
    if (!isStoppedAsUnsafe) {
      forgetSignature();
      isStoppedAsUnsafe = await stopGeofencing();
    }
    report(refresh, { state: 'needs-update', ...NOTHING_WATCHED });
    return;
  }

  if (scope) await restoreAfterSignIn(scope.user, refresh.epoch);
  if (!scope || !(await isAutoTimerEnabled())) {
    await stopWatching(refresh, { state: 'off', ...NOTHING_WATCHED });
    return;
  }
  if (await isKilled()) {
    await stopWatching(refresh, { state: 'paused' });
    return;
  }
  void refreshExitProofFlag();

  const permission = await getPermissionState();
  if (!isOwn(refresh)) return;
  if (permission !== 'granted') {
    await switchOffSilently();
    logger.logEvent('autotimer_perm_revoked');
    await stopWatching(refresh, { state: 'permission', count: 0 });
    return;
  }
  if (!(await autoTimerLocationAvailable())) {
    forgetSignature();
    report(refresh, { state: 'location-off' });
    return;
  }

  if (isForced || getAutoTimerStatus().state === 'off') report(refresh, { state: 'checking' });
  const targets = await buildTargets();
  if (!isOwn(refresh)) return;
  if (!targets) {
    report(refresh, { state: 'error' });
    return;
  }
  if (!(await isAutoTimerEnabled())) {
    await stopWatching(refresh, { state: 'off', count: 0 });
    return;
  }

  const { list, dropped, missing, missingNames, limitedNames, nextToHomeNames } = targets;
  const left = { missing, limited: dropped, missingNames, limitedNames, nextToHomeNames };
  const elsewhere = (await occupiedTargets()).filter(({ jobId }) => !list.some((job) => job.jobId === jobId));
  const watched = [...elsewhere, ...list];
  const signature = signatureOf(watched);
  const today = getBusinessToday();
  const isSame = !isForced && signature === registered.signature && today === registered.day;
  if (isSame && !(watched.length && (await areFencesDue(refresh, watched.length)))) {
    report(refresh, { state: 'ready', count: list.length, ...left });
    return;
  }

  await storage.set(WORKER_KEY, scope.user);
  if (!isOwn(refresh) || !(await isAutoTimerEnabled())) return;
  const ok = await syncGeofences(watched);
  if (!isLatest(refresh)) {
    forgetSignature();
    return;
  }
  if (!isOwn(refresh) || !(await isAutoTimerEnabled())) {
    await stopWatching(refresh, { state: 'off', count: 0 });
    return;
  }
  registered = ok ? { signature, day: today, at: Date.now() } : { ...NO_FENCES, at: registered.at };
  report(refresh, ok ? { state: 'ready', count: list.length, ...left } : { state: 'error', ...left });
  logger.logEvent('autotimer_geofences_synced', { count: list.length, dropped, ok, reason });
}

/** Equal for the same jobs in the same order, if their positions are the same to about a metre. */
const signatureOf = (targets: readonly FenceTarget[]): string =>
  targets.map(({ jobId, lat, lng }) => `${jobId}:${lat.toFixed(5)}:${lng.toFixed(5)}`).join('|');

/** Whether unchanged fences must be set again: they are old, or the system has lost them. */
async function areFencesDue(refresh: Refresh, count: number): Promise<boolean> {
  if (timeSince(registered.at) >= RENEWAL_MS) return true;
  if ((await geofencesRegistered()) !== false) return false;
  if (isLatest(refresh)) logger.logEvent('autotimer_fences_lost', { count, reason: refresh.reason });
  return true;
}

async function restoreAfterSignIn(userId: string, since: number): Promise<void> {
  const worker = await storage.get(RESTORE_KEY).catch(() => null);
  if (!worker) return;
  const forget = () => storage.remove(RESTORE_KEY).catch(() => {});
  if (worker !== userId) {
    await forget();
    return;
  }
  if ((await isAutoTimerEnabled()) || getCachedRole() === 'deactivated') return;
  const permission = await getPermissionState();
  if (permission === 'unavailable') return;
  if (permission !== 'granted') {
    await forget();
    logger.logEvent('autotimer_restore_skipped', { reason: 'permission' });
    return;
  }
  if (signOuts || epoch !== since || getCachedUserId() !== userId) return;
  try {
    await storage.set(ENABLED_KEY, '1');
  } catch {
    return; // the next refresh tries again
  }
  await forget();
  logger.logEvent('autotimer_restored_after_signin');
}

/** Sends what the timer has recorded and what users have corrected. It never throws. */
async function drainTimers({ force = false } = {}): Promise<void> {
  if (!force && timeSince(drainedAt) < DRAIN_PAUSE_MS) return;
  drainedAt = Date.now();
  await syncTimeLogs();
  await syncVisitCorrections();
  await settleNeighbourSplits();
}

function keepMaintaining(): void {
  maintaining ??= setInterval(() => {
    if (getAppState() !== 'active') return;
    void drainTimers();
    const { state } = getAutoTimerStatus();
    const isNewDay = registered.day !== getBusinessToday();
    if (isNewDay || state === 'error' || state === 'location-off') void refreshAutoTimer('maintenance');
  }, MAINTENANCE_MS);
}

/** Call it each time the app comes to the front. Never throws. */
export async function autoTimerForeground(): Promise<void> {
  keepMaintaining();
  await refreshAutoTimer('foreground');
  await drainTimers({ force: true });
}

/**
 * Call it when a skip is taken back, as a skipped job has no fence. Only a forced refresh sets one if the fences were set
 * within the last minute. Never throws.
 */
export const watchUnskippedJob = (): Promise<void> => refreshAutoTimer('retry');

/**
 * Call it each time the user leaves the app. They may be on the way to a job that was booked a moment ago. Never throws.
 */
export async function autoTimerBackground(): Promise<void> {
  if (isOverdue) await refreshAutoTimer('background');
}

/** Call it before the app forgets who is signed in. Never throws. */
export async function autoTimerSignOut(): Promise<void> {
  const userId = getCachedUserId();
  const own = ++epoch;
  signOuts += 1;
  clearInterval(maintaining);
  maintaining = undefined;
  try {
    await tearDown(userId, own);
  } finally {
    signOuts -= 1;
  }
}

async function tearDown(userId: string | null, own: number): Promise<void> {
  const wasOn = await isAutoTimerEnabled();
  const worker = (await storage.get(WORKER_KEY).catch(() => null)) ?? userId;
  if (wasOn && worker && own === epoch) await storage.set(RESTORE_KEY, worker).catch(() => {});
  await switchOffSilently();
  await stopGeofencing();
  await storage.remove(WORKER_KEY).catch(() => {});
  await clearJobEndingNotice();
  registered = NO_FENCES;
  drainedAt = 0;
  forgetKilled();
  changeAutoTimerStatus({ state: 'off', ...NOTHING_WATCHED });
  if (wasOn) logger.logEvent('autotimer_signout_teardown');

  // A refresh that was under way may have set fences again.
  const since = Date.now();
  while (running && timeSince(since) < SIGN_OUT_MS) await pause(100);
  if (own === epoch) {
    await switchOffSilently();
    await stopGeofencing();
  }
}

import { logger } from '@/core/logging/logger';
import { isAndroidOrBrowser } from '@/platform/device';
import { links } from '@/platform/links';
import { storage } from '@/platform/storage';
import { isAutoTimerEnabled, refreshAutoTimer, setAutoTimerEnabled } from '@/timer/autoTimer';
import { autoTimerCapable, autoTimerDeliverySafe } from '@/timer/fences/permission';
import { loadMileageContext } from './context';
import { armMileageRecorder, setRecorderOptedIn } from './recorder/control';
import {
  isRecorderOptedIn,
  recorderPermissionState,
  recorderStatus,
  requestRecorderPermission,
} from './recorder/gate';
import { isEligibleForRecorder, recorderDay } from './recorderDay';
import {
  AUTO_TIMER_BY_MILEAGE_KEY,
  AUTO_TIMER_PENDING_KEY,
  MILEAGE_ON_KEY,
  RECORDER_SEEN_WORKING_KEY,
} from './recorderKeys';
import type { MileageContext } from './records';
import { ensureMileageStarted } from './settingsData';

// If the owner doesn't allow location all the time, `enableMileage` returns "needs_settings". Once they are back from
// the system settings, `resumeMileageEnable` finishes switching mileage on.

/** What the owner is asked when switching mileage on */
export interface EnableDialogs {
  /** Whether the owner agrees to location in the background. `withAutoTimer`: the job timer will use it too. */
  disclosure: (options: { withAutoTimer: boolean }) => Promise<boolean>;
  /** Whether the owner wants to open the system settings, to let the app run without limits */
  batteryPrompt: () => Promise<boolean>;
}

type AutoTimerOutcome =
  | 'already_on'
  /** The owner hasn't agreed to the job timer in the last 24 hours. */
  | 'left_off'
  | 'unavailable'
  | 'unsafe_binary'
  | 'turned_on'
  | 'failed';

export type MileageEnableResult =
  | { kind: 'on'; autoTimer: AutoTimerOutcome }
  /** On, but without recording */
  | { kind: 'lookup_only' }
  /** Recording waits until the owner allows the location all the time. */
  | { kind: 'needs_settings'; permission: 'denied' | 'foreground_only' | 'unknown' }
  | { kind: 'not_eligible' | 'declined' | 'failed' };

/** The functions of the phone and the backend that `enableMileage` calls. Tests give their own. */
export const realEnableDeps = {
  isAndroid: isAndroidOrBrowser,
  loadContext: loadMileageContext,
  ensureStarted: ensureMileageStarted,
  recorderStatus,
  requestPermission: requestRecorderPermission,
  permissionState: recorderPermissionState,
  isOptedIn: isRecorderOptedIn,
  setOptedIn: setRecorderOptedIn,
  arm: armMileageRecorder,
  autoTimerOn: isAutoTimerEnabled,
  autoTimerCapable,
  autoTimerDeliverySafe,
  async setAutoTimerOn(): Promise<void> {
    await setAutoTimerEnabled(true);
    await refreshAutoTimer('mileage-on');
  },
  getItem: storage.get,
  setItem: storage.set,
  openSettings: () => links.openSettings(),
};
export type EnableDeps = typeof realEnableDeps;

const BATTERY_PROMPTED_KEY = 'MILEAGE_BATTERY_PROMPTED_V1';
/** Switching mileage on silences the recorder's notices for at most this long. */
const IN_FLIGHT_MS = 15 * 60_000;
/** How long the owner's consent to the job timer holds */
const CONSENT_MS = 24 * 60 * 60_000;

let running = 0;
let lastStart = 0;

export const mileageEnableInFlight = (now = Date.now()): boolean =>
  running > 0 && now - lastStart < IN_FLIGHT_MS;

async function inFlight(work: () => Promise<MileageEnableResult>): Promise<MileageEnableResult> {
  running += 1;
  lastStart = Date.now();
  try {
    return await work();
  } catch {
    return { kind: 'failed' };
  } finally {
    running -= 1;
  }
}

/** Switches mileage on for the owner of a business. Never throws. */
export const enableMileage = (dialogs: EnableDialogs, deps = realEnableDeps): Promise<MileageEnableResult> =>
  inFlight(() => switchOn(dialogs, deps));

/** Finishes a switch-on once the owner has been in the system settings. Never throws. */
export const resumeMileageEnable = (
  dialogs: EnableDialogs,
  deps = realEnableDeps,
): Promise<MileageEnableResult> => inFlight(() => resume(dialogs, deps));

async function switchOn(dialogs: EnableDialogs, deps: EnableDeps): Promise<MileageEnableResult> {
  const ctx = await deps.loadContext();
  if (!isEligibleForRecorder(ctx)) return { kind: 'not_eligible' };
  await deps.ensureStarted(ctx);

  const gate = await deps.recorderStatus().catch(() => 'binary_lacks' as const);
  if (gate === 'flag_off' || gate === 'binary_lacks') {
    await store(deps, MILEAGE_ON_KEY, '1');
    return report({ kind: 'lookup_only' }, { gate });
  }

  const withAutoTimer = !(await deps.autoTimerOn().catch(() => false)) && deps.autoTimerCapable();
  if (!(await dialogs.disclosure({ withAutoTimer }).catch(() => false))) return report({ kind: 'declined' });

  await deps.setOptedIn(true);
  // `setOptedIn` leaves the switch as it is if the recordings on this phone can't be assigned to the owner.
  if (!(await deps.isOptedIn())) return { kind: 'failed' };
  if (withAutoTimer) await store(deps, AUTO_TIMER_PENDING_KEY, String(Date.now()));

  const isAllowed = gate === 'ok' || (await deps.requestPermission().catch(() => 'no_permission')) === 'ok';
  if (isAllowed) return finish(ctx, true, dialogs, deps);
  const permission = await findShortfall(deps);
  await store(deps, RECORDER_SEEN_WORKING_KEY, '0');
  return report({ kind: 'needs_settings', permission }, { permission });
}

async function resume(dialogs: EnableDialogs, deps: EnableDeps): Promise<MileageEnableResult> {
  if (!(await deps.isOptedIn())) return { kind: 'declined' };
  if ((await deps.recorderStatus()) !== 'ok') {
    return { kind: 'needs_settings', permission: await findShortfall(deps) };
  }
  const ctx = await deps.loadContext();
  if (!isEligibleForRecorder(ctx)) return { kind: 'not_eligible' };
  const consentedAt = Number((await deps.getItem(AUTO_TIMER_PENDING_KEY)) || Number.NaN);
  return finish(ctx, Date.now() - consentedAt < CONSENT_MS, dialogs, deps);
}

async function findShortfall(deps: EnableDeps) {
  const state = await deps.permissionState().catch(() => 'unknown' as const);
  return state === 'granted' ? 'unknown' : state;
}

/** The last steps, once the app may use the location all the time */
async function finish(
  ctx: MileageContext,
  mayStartTimer: boolean,
  dialogs: EnableDialogs,
  deps: EnableDeps,
): Promise<MileageEnableResult> {
  const autoTimer = await startAutoTimer(mayStartTimer, deps).catch(() => 'failed' as const);
  await store(deps, AUTO_TIMER_PENDING_KEY, '');
  await offerBatterySettings(dialogs, deps).catch(() => {});
  await deps.arm(recorderDay(ctx)).catch(() => {}); // the app's next return to the front tries again
  await store(deps, MILEAGE_ON_KEY, '1');
  return report({ kind: 'on', autoTimer }, { autoTimer });
}

/** Switches the job timer on: its fences tell when a drive to a job ends. */
async function startAutoTimer(mayStart: boolean, deps: EnableDeps): Promise<AutoTimerOutcome> {
  if (await deps.autoTimerOn()) return 'already_on';
  if (!mayStart) return 'left_off';
  if (!deps.autoTimerCapable()) return 'unavailable';
  if (!(await deps.autoTimerDeliverySafe())) return 'unsafe_binary';
  await deps.setAutoTimerOn();
  await store(deps, AUTO_TIMER_BY_MILEAGE_KEY, String(Date.now()));
  return 'turned_on';
}

/** Android stops apps to save battery. Asks the owner, once on each phone, to change that. */
async function offerBatterySettings(dialogs: EnableDialogs, deps: EnableDeps): Promise<void> {
  if (!deps.isAndroid || (await deps.getItem(BATTERY_PROMPTED_KEY).catch(() => null))) return;
  await store(deps, BATTERY_PROMPTED_KEY, '1');
  if (await dialogs.batteryPrompt()) await deps.openSettings();
}

/** Never fails, so that the next steps still run. */
const store = (deps: EnableDeps, key: string, text: string): Promise<void> =>
  deps.setItem(key, text).catch(() => {});

function report<Result extends MileageEnableResult>(
  result: Result,
  details?: Record<string, unknown>,
): Result {
  logger.logEvent('mileage_enable', { outcome: result.kind, ...details });
  return result;
}

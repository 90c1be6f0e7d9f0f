import { z } from 'zod';
import { type TextKey, t } from '@/i18n/messages';
import { DEFAULT_CHANNEL_ID, ensureDefaultChannel } from '@/messaging/push/channels';
import { localNotifications } from '@/platform/notifications';
import { storage } from '@/platform/storage';
import { mileageEnableInFlight } from './enableMileage';
import { isRecorderOptedIn, locationServicesOn, recorderStatus } from './recorder/gate';
import { startFenceLost } from './recorder/nativeTasks';
import { parseJson, recorderSeenWorking } from './recorderKeys';

// A recorder that the phone has stopped can't report that itself. So the app checks each time it comes to the front.

export type StopCause = 'permission' | 'location_off' | 'stopped_by_phone';

/** What the check needs of the phone. Tests give their own. */
export const realHealthDeps = {
  recorderStatus,
  optedIn: isRecorderOptedIn,
  servicesOn: locationServicesOn,
  fenceLost: startFenceLost,
  getItem: storage.get,
  setItem: storage.set,
  notify: presentStopNotice,
  now: Date.now,
  seenWorking: recorderSeenWorking,
  enableInFlight: mileageEnableInFlight,
};
export type HealthDeps = typeof realHealthDeps;

/**
 * When the owner was last told of each cause. Once the app has the permission again, "permission" is removed, so
 * that the owner is told of the next loss.
 */
const STOP_NOTICE_KEY = 'MILEAGE_STOP_NOTICES_V1';
const STOP_NOTICE_EVERY_MS = 7 * 24 * 60 * 60 * 1000;

/** Tells the owner if the recorder has stopped. Returns the cause if a notice was shown. Never throws. */
export async function checkMileageHealth(deps: HealthDeps): Promise<StopCause | null> {
  const { cause, isPermitted } = await assessStop(deps);
  try {
    const told = await readNotices(deps);
    if (isPermitted && told.permission !== undefined) {
      delete told.permission;
      await deps.setItem(STOP_NOTICE_KEY, JSON.stringify(told)).catch(() => {});
    }
    if (!cause) return null;
    const last = told[cause];
    if (last !== undefined && (cause === 'permission' || deps.now() - last < STOP_NOTICE_EVERY_MS))
      return null;
    if (!(await deps.notify(cause))) return null;
    await deps.setItem(STOP_NOTICE_KEY, JSON.stringify({ ...told, [cause]: deps.now() }));
    return cause;
  } catch {
    return null;
  }
}

const Notices = z.record(z.string(), z.number());

/** Throws if the storage fails: otherwise the notice would be shown each time. A broken record counts as empty. */
async function readNotices(deps: HealthDeps): Promise<Partial<Record<string, number>>> {
  return Notices.safeParse(parseJson(await deps.getItem(STOP_NOTICE_KEY))).data ?? {};
}

interface Assessment {
  cause: StopCause | null;
  /** Whether the phone may be located all the time, as far as it is known */
  isPermitted: boolean;
}

async function assessStop(deps: HealthDeps): Promise<Assessment> {
  const unknown: Assessment = { cause: null, isPermitted: false };
  try {
    if (deps.enableInFlight(deps.now()) || !(await deps.optedIn())) return unknown;
    const gate = await deps.recorderStatus();
    if (gate === 'no_permission') {
      return { cause: (await deps.seenWorking()) ? 'permission' : null, isPermitted: false };
    }
    if (gate !== 'ok') return unknown;
    if (!(await deps.servicesOn())) return { cause: 'location_off', isPermitted: true };
    return { cause: (await deps.fenceLost()) ? 'stopped_by_phone' : null, isPermitted: true };
  } catch {
    return unknown;
  }
}

const BODIES: Record<StopCause, TextKey> = {
  permission: 'mileage.stoppedBodyPermission',
  location_off: 'mileage.stoppedBodyLocationOff',
  stopped_by_phone: 'mileage.stoppedBodyPhone',
};

async function presentStopNotice(cause: StopCause): Promise<boolean> {
  try {
    if (!(await localNotifications.readPermission()).granted) return false;
    await ensureDefaultChannel();
    await localNotifications.post({
      id: 'mileage-stopped',
      channelId: DEFAULT_CHANNEL_ID,
      title: t('mileage.stoppedTitle'),
      body: t(BODIES[cause]),
      data: { screen: 'Mileage', params: { focus: 'status' } },
    });
    return true;
  } catch {
    return false;
  }
}

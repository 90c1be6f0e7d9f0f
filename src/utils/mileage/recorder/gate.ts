import { MILEAGE_ENABLED, MILEAGE_RECORDER_RUNTIME } from '@/app/menu/switches';
import { holdsAndroidPermission } from '@/platform/androidPermission';
import { backgroundLocation } from '@/platform/backgroundLocation';
import { fences } from '@/platform/fences';
import { locationUpdates } from '@/platform/locationUpdates';
import { storage } from '@/platform/storage';
import {
  autoTimerDeliverySafe,
  getPermissionState,
  requestAutoTimerPermissions,
} from '@/timer/fences/permission';
import { RECORDER_OPT_IN_KEY } from '../recorderKeys';

/** Whether this build and this phone can record drives in the background. */
export type RecorderGate = 'flag_off' | 'binary_lacks' | 'no_permission' | 'ok';

/** The permission to locate the phone all the time */
export type RecorderPermission = 'granted' | 'foreground_only' | 'denied' | 'unknown';

export const isRecorderInBuild = (): boolean => MILEAGE_ENABLED && MILEAGE_RECORDER_RUNTIME;

export async function recorderStatus(): Promise<RecorderGate> {
  if (!isRecorderInBuild()) return 'flag_off';
  if (!(await canRunInBackground().catch(() => false))) return 'binary_lacks';
  return (await recorderPermissionState()) === 'granted' ? 'ok' : 'no_permission';
}

async function canRunInBackground(): Promise<boolean> {
  if (!backgroundLocation || !fences || !locationUpdates) return false;
  const answers = await Promise.all([
    holdsAndroidPermission('android.permission.FOREGROUND_SERVICE', 28),
    holdsAndroidPermission('android.permission.FOREGROUND_SERVICE_LOCATION', 34),
    autoTimerDeliverySafe(),
  ]);
  return answers.every(Boolean);
}

export async function requestRecorderPermission(): Promise<RecorderGate> {
  await requestAutoTimerPermissions();
  return recorderStatus();
}

const PERMISSIONS = {
  granted: 'granted',
  'foreground-only': 'foreground_only',
  denied: 'denied',
  unavailable: 'unknown',
} as const;

export const recorderPermissionState = async (): Promise<RecorderPermission> =>
  PERMISSIONS[await getPermissionState()];

/** Whether the phone's location is switched on for apps at all. True if unknown */
export const locationServicesOn = async (): Promise<boolean> =>
  (await backgroundLocation?.isSwitchedOn().catch(() => true)) ?? true;

export const isRecorderOptedIn = async (): Promise<boolean> =>
  (await storage.get(RECORDER_OPT_IN_KEY).catch(() => null)) === '1';

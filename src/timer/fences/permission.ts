import { holdsAndroidPermission } from '@/platform/androidPermission';
import { backgroundLocation } from '@/platform/backgroundLocation';
import type { BackgroundLocation, LocationPermission } from '@/platform/backgroundLocation/types';
import { fences } from '@/platform/fences';

/** "unavailable" where there is no location, or the phone gave no answer. */
export type TimerPermission = LocationPermission | 'unavailable';

export const autoTimerCapable = (): boolean => !!fences && !!backgroundLocation;

/** Without this permission, an Android phone loses all fences when it restarts. */
export const autoTimerDeliverySafe = (): Promise<boolean> =>
  holdsAndroidPermission('android.permission.RECEIVE_BOOT_COMPLETED').catch(() => false);

export const autoTimerLocationAvailable = async (): Promise<boolean> =>
  (await backgroundLocation?.isSwitchedOn().catch(() => false)) ?? false;

export const getPermissionState = (): Promise<TimerPermission> =>
  answerOf((location) => location.readPermission());

export const requestAutoTimerPermissions = (): Promise<TimerPermission> =>
  answerOf((location) => location.askPermission());

async function answerOf(
  question: (location: BackgroundLocation) => Promise<LocationPermission>,
): Promise<TimerPermission> {
  try {
    return backgroundLocation ? await question(backgroundLocation) : 'unavailable';
  } catch {
    return 'unavailable';
  }
}

import { useCallback, useEffect, useState, useSyncExternalStore } from 'react';
import { useLoad } from '@/app/ui/useLoad';
import { useBusy } from '@/app/ui/useOneAtATime';
import { getCachedUserId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { onAppStateChange } from '@/platform/appState';
import { isAutoTimerEnabled, refreshAutoTimer, setAutoTimerEnabled } from '@/timer/autoTimer';
import { getAutoTimerStatus, subscribeAutoTimerStatus } from '@/timer/autoTimerStatus';
import { readArrivalSeen } from '@/timer/eventQueue';
import {
  autoTimerDeliverySafe,
  getPermissionState,
  requestAutoTimerPermissions,
} from '@/timer/fences/permission';
import { stopGeofencing } from '@/timer/fences/registration';
import { isAutoTimerKilled } from '@/timer/remoteSwitches';
import { autoTimerRegionCap } from '@/utils/mileage/jobFences';

const UNREAD = {
  isOn: false,
  permission: 'unavailable',
  isKilled: false,
  isSafe: true,
  lastArrival: null,
  limit: 0,
} as const;

async function readPhone() {
  const userId = getCachedUserId();
  const [isOn, permission, isKilled, isSafe, lastArrival, limit] = await Promise.all([
    isAutoTimerEnabled(),
    getPermissionState(),
    isAutoTimerKilled(),
    autoTimerDeliverySafe(),
    userId ? readArrivalSeen(userId) : null,
    autoTimerRegionCap(),
  ]);
  return { isOn, permission, isKilled, isSafe, lastArrival, limit };
}

/** The job timer of this phone, for its settings. */
export function useAutoTimer() {
  const status = useSyncExternalStore(subscribeAutoTimerStatus, getAutoTimerStatus);
  // A new status may mean that the switch or the permission has changed.
  const { latest: phone = UNREAD, reload } = useLoad(readPhone, [status]);
  const [isBusy, whileBusy] = useBusy();
  const [hasProblem, setHasProblem] = useState(false);
  const [isExplaining, setIsExplaining] = useState(false);

  useEffect(() => {
    void refreshAutoTimer('settings');
    return onAppStateChange((state) => {
      if (state === 'active') void refreshAutoTimer('settings');
    });
  }, []);

  const fail = useCallback(() => setHasProblem(true), []);
  const attempt = (task: () => Promise<unknown>) =>
    void whileBusy(async () => {
      setHasProblem(false);
      await task().catch(fail);
      await reload();
    });

  async function turnOn(): Promise<void> {
    await setAutoTimerEnabled(true);
    await refreshAutoTimer('toggle-on');
  }
  async function turnOff(): Promise<void> {
    await setAutoTimerEnabled(false);
    await stopGeofencing();
    await refreshAutoTimer('toggle-off');
  }
  async function askAndTurnOn(): Promise<void> {
    const result = await requestAutoTimerPermissions();
    if (result === 'granted') {
      await turnOn();
      return;
    }
    await setAutoTimerEnabled(false);
    logger.logEvent('autotimer_perm_denied', { result });
  }

  function turn(isOn: boolean): void {
    if (!isOn) attempt(turnOff);
    else if (phone.permission === 'granted') attempt(turnOn);
    else setIsExplaining(true);
  }

  return {
    status,
    phone: { ...phone, hasProblem, needsUpdate: !phone.isSafe || status.state === 'needs-update' },
    isBusy,
    /** Shows that something the user asked for has failed. */
    fail,
    retry: () => attempt(() => refreshAutoTimer('settings')),
    turn,
    /** What the timer does with the phone's location must be read before the phone asks for it. */
    explanation: {
      visible: isExplaining,
      onClose: () => setIsExplaining(false),
      onAgree() {
        setIsExplaining(false);
        attempt(askAndTurnOn);
      },
    },
  };
}

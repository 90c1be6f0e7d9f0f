import { getForegroundPermissionsAsync, requestForegroundPermissionsAsync } from 'expo-location';
import { keep, readKept } from '../simulatedPhone/kept';
import { watchPlace } from '../simulatedPhone/watchPlace';
import type { BackgroundLocation, Fix, LocationPermission } from './types';

async function readPermission(): Promise<LocationPermission> {
  const { isAsked, isAllowedAlways } = readKept('location');
  if (!isAsked || !(await getForegroundPermissionsAsync()).granted) return 'denied';
  return isAllowedAlways ? 'granted' : 'foreground-only';
}

const inBrowser: BackgroundLocation = {
  readPermission,
  async askPermission() {
    await requestForegroundPermissionsAsync();
    keep('location', { ...readKept('location'), isAsked: true });
    return readPermission();
  },
  isSwitchedOn: async () => readKept('location').isSwitchedOn,
  lastFix: async () => null,
  currentFix: () =>
    new Promise<Fix>((resolve, reject) => {
      const stop = watchPlace((fix) => {
        stop();
        resolve(fix);
      }, reject);
    }),
};

export const backgroundLocation: BackgroundLocation | null = 'geolocation' in navigator ? inBrowser : null;

import { getForegroundPermissionsAsync, requestForegroundPermissionsAsync } from 'expo-location';
import { keep, readKept } from '../simulatedPhone/kept';
import { findPlace } from '../simulatedPhone/place';
import type { BackgroundLocation, LocationPermission } from './types';

async function readPermission(): Promise<LocationPermission> {
  const { isAsked, isForegroundOnly } = readKept('location');
  if (!isAsked || !(await getForegroundPermissionsAsync()).granted) return 'denied';
  return isForegroundOnly ? 'foreground-only' : 'granted';
}

const inBrowser: BackgroundLocation = {
  readPermission,
  async askPermission() {
    await requestForegroundPermissionsAsync();
    keep('location', { ...readKept('location'), isAsked: true });
    return readPermission();
  },
  isSwitchedOn: async () => !readKept('location').isSwitchedOff,
  async lastFix(maxAge) {
    const last = readKept('lastFix');
    return last && Date.now() - last.timestamp <= maxAge ? last : null;
  },
  currentFix: findPlace,
};

export const backgroundLocation: BackgroundLocation | null = 'geolocation' in navigator ? inBrowser : null;

import * as Location from 'expo-location';
import type { BackgroundLocation, Fix } from './types';

export const backgroundLocation: BackgroundLocation | null = {
  async readPermission() {
    if (!isEnough(await Location.getForegroundPermissionsAsync())) return 'denied';
    return (await Location.getBackgroundPermissionsAsync()).granted ? 'granted' : 'foreground-only';
  },
  async askPermission() {
    if (!isEnough(await Location.requestForegroundPermissionsAsync())) return 'denied';
    return (await Location.requestBackgroundPermissionsAsync()).granted ? 'granted' : 'foreground-only';
  },
  isSwitchedOn: Location.hasServicesEnabledAsync,
  async lastFix(maxAge) {
    const last = await Location.getLastKnownPositionAsync({ maxAge });
    return last && fixOf(last);
  },
  currentFix: async () =>
    fixOf(
      await Location.getCurrentPositionAsync({
        accuracy: Location.Accuracy.High,
        // In the background, nobody can answer a dialog.
        mayShowUserSettingsDialog: false,
      }),
    ),
};

/** A phone that shares only its approximate position never reports that it has crossed a fence. */
const isEnough = ({ granted, android, ios }: Location.LocationPermissionResponse): boolean =>
  granted && android?.accuracy !== 'coarse' && ios?.accuracy !== 'reduced';

const fixOf = ({ coords, timestamp }: Location.LocationObject): Fix => ({ ...coords, timestamp });

import * as Location from 'expo-location';
import type { BackgroundLocation, Fix } from './types';

export const backgroundLocation: BackgroundLocation | null = {
  async readPermission() {
    if (!(await Location.getForegroundPermissionsAsync()).granted) return 'denied';
    return (await Location.getBackgroundPermissionsAsync()).granted ? 'granted' : 'foreground-only';
  },
  async askPermission() {
    if (!(await Location.requestForegroundPermissionsAsync()).granted) return 'denied';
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
        // Nobody may be there to answer it.
        mayShowUserSettingsDialog: false,
      }),
    ),
};

const fixOf = ({ coords, timestamp }: Location.LocationObject): Fix => ({ ...coords, timestamp });

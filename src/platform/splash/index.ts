import { hide, preventAutoHideAsync } from 'expo-splash-screen';

/** Keeps the splash screen up until `hideSplash`. Call it while the app's code loads. */
export function holdSplash(): void {
  preventAutoHideAsync().catch(() => {}); // the app starts without it
}

export const hideSplash = (): void => hide();

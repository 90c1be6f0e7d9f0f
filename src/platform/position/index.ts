import {
  Accuracy,
  getCurrentPositionAsync,
  getForegroundPermissionsAsync,
  getLastKnownPositionAsync,
  requestForegroundPermissionsAsync,
} from 'expo-location';

// The package works in browsers too.

type Position = { lat: number; lng: number };

const mayAsk = async () =>
  (await getForegroundPermissionsAsync()).granted || (await requestForegroundPermissionsAsync()).granted;

async function measure(): Promise<Position> {
  const { coords } = await getCurrentPositionAsync({ accuracy: Accuracy.Balanced });
  return { lat: coords.latitude, lng: coords.longitude };
}

/** The phone's position, to about a hundred metres; null if the user doesn't allow it. */
export const findPosition = async (): Promise<Position | null> => ((await mayAsk()) ? measure() : null);

/** Quicker than `findPosition` if the phone still knows its last position. */
export async function findRecentPosition(): Promise<Position | null> {
  if (!(await mayAsk())) return null;
  const last = (await getLastKnownPositionAsync())?.coords;
  return last?.latitude && last.longitude ? { lat: last.latitude, lng: last.longitude } : measure();
}

/** Whether the phone's owner has allowed it already. Never asks. */
export const isPositionAllowed = async (): Promise<boolean> =>
  (await getForegroundPermissionsAsync()).granted;

import {
  Accuracy,
  getCurrentPositionAsync,
  getForegroundPermissionsAsync,
  requestForegroundPermissionsAsync,
} from 'expo-location';

// The package has a browser side of its own.

/** Where the phone is, to about a hundred metres; null when its owner doesn't tell. */
export async function findPosition(): Promise<{ lat: number; lng: number } | null> {
  const isAllowed =
    (await getForegroundPermissionsAsync()).granted || (await requestForegroundPermissionsAsync()).granted;
  if (!isAllowed) return null;
  const { coords } = await getCurrentPositionAsync({ accuracy: Accuracy.Balanced });
  return { lat: coords.latitude, lng: coords.longitude };
}

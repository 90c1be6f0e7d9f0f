import type { Fix } from '../backgroundLocation/types';
import { readKept } from './kept';

/** Tells where the phone is, soon and then after each move. Answers how to stop. */
export function watchPlace(listener: (fix: Fix) => void, onRefused?: (error: Error) => void): () => void {
  const watch = navigator.geolocation.watchPosition(
    ({ coords: { latitude, longitude, accuracy, speed } }) => {
      if (!readKept('location').isSwitchedOn) return;
      // Not the position's own time: it ignores the clock that a journey has set.
      listener({ latitude, longitude, accuracy, speed, timestamp: Date.now() });
    },
    // All others pass: a browser may say that it has no position, and then give one.
    (error) => error.code === error.PERMISSION_DENIED && onRefused?.(new Error(error.message)),
    { enableHighAccuracy: true },
  );
  return () => navigator.geolocation.clearWatch(watch);
}

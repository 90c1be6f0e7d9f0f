import type { Fix } from '../backgroundLocation/types';
import { readKept } from './kept';

const options: PositionOptions = { enableHighAccuracy: true };
/** While the page watches. */
let known: Fix | undefined;

/** Tells where the phone is, soon and then after each move. Answers how to stop. */
export function watchPlace(listener: (fix: Fix) => void): () => void {
  const watch = navigator.geolocation.watchPosition(
    (position) => {
      known = fixOf(position);
      if (!readKept('location').isSwitchedOff) listener(known);
    },
    // A browser may say that it has no position, and then give one.
    () => {},
    options,
  );
  return () => {
    navigator.geolocation.clearWatch(watch);
    known = undefined;
  };
}

export const findPlace = (): Promise<Fix> =>
  new Promise((resolve, reject) => {
    if (readKept('location').isSwitchedOff) reject(new Error('Location is switched off'));
    // A page that is watching gets no further answer from the browser until the phone moves.
    else if (known) resolve({ ...known, timestamp: Date.now() });
    else
      navigator.geolocation.getCurrentPosition(
        (position) => resolve(fixOf(position)),
        ({ message }) => reject(new Error(message)),
        options,
      );
  });

const fixOf = ({ coords: { latitude, longitude, accuracy, speed } }: GeolocationPosition): Fix => ({
  latitude,
  longitude,
  accuracy,
  speed,
  // Not the position's own time, which ignores the clock that a journey has set.
  timestamp: Date.now(),
});

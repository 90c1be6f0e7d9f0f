import type { Fix } from '../backgroundLocation/types';
import { keep, readKept } from './kept';

type Listener = (fix: Fix) => void;

const options: PositionOptions = { enableHighAccuracy: true };
const listeners = new Set<Listener>();
let watch: number | undefined;
/** The last reported position, while there are listeners. The browser reports another only when the phone moves. */
let known: Fix | undefined;

/** Calls the listener with the phone's position, soon and then after each move. */
export function watchPlace(listener: Listener): () => void {
  listeners.add(listener);
  watch ??= navigator.geolocation.watchPosition(
    (position) => {
      known = fixOf(position);
      for (const each of listeners) tell(each);
    },
    // A browser may say that it has no position, and then give one.
    () => {},
    options,
  );
  if (known) queueMicrotask(() => tell(listener));
  return () => {
    listeners.delete(listener);
    if (listeners.size || watch === undefined) return;
    navigator.geolocation.clearWatch(watch);
    watch = known = undefined;
  };
}

function tell(listener: Listener): void {
  const fix = knownPlace();
  if (fix && listeners.has(listener)) listener(fix);
}

/** The phone's present position, if there are listeners and the browser has reported a position. */
export const knownPlace = (): Fix | undefined =>
  known && !readKept('location').isSwitchedOff ? remember(known) : undefined;

export const findPlace = (): Promise<Fix> =>
  new Promise((resolve, reject) => {
    const fix = knownPlace();
    if (fix) resolve(fix);
    else if (readKept('location').isSwitchedOff) reject(new Error('Location is switched off'));
    else
      navigator.geolocation.getCurrentPosition(
        (position) => resolve(remember(fixOf(position))),
        ({ message }) => reject(new Error(message)),
        options,
      );
  });

const fixOf = ({ coords: { latitude, longitude, accuracy, speed } }: GeolocationPosition): Fix => ({
  latitude,
  longitude,
  accuracy,
  speed,
  // Not the position's own time, which ignores the clock that a test has set.
  timestamp: Date.now(),
});

function remember(fix: Fix): Fix {
  const current = { ...fix, timestamp: Date.now() };
  keep('lastFix', current);
  return current;
}

import { useEffect, useImperativeHandle, useRef, useState, type Ref } from 'react';
import { between, type Camera, cameraShowing, cornersOf, NO_INSETS, type Size } from './projection';
import type { Insets, MapCamera, MapRegion, Place } from './types';

const FIT_MS = 300;

/** The camera for a view of this size. After `fit`, the same places stay in view when the size changes. */
type Aim = (size: Size) => Camera;

const aimAt =
  (places: readonly Place[], insets: Insets): Aim =>
  (size) =>
    cameraShowing(places, insets, size);

/** The camera of a browser's map. The app moves it through `ref`, and the user's gestures move it through `change`. */
export function useBrowserMapCamera(ref: Ref<MapCamera> | undefined, initialRegion: MapRegion, size: Size) {
  const [aim, setAim] = useState(() => aimAt(cornersOf(initialRegion), NO_INSETS));
  const frame = useRef(0);
  const camera = aim(size);
  useEffect(() => () => cancelAnimationFrame(frame.current), []);

  function glide(to: Aim, durationMs: number): void {
    const start = performance.now();
    cancelAnimationFrame(frame.current);
    (function step() {
      const left = durationMs > 0 ? 1 - (performance.now() - start) / durationMs : 0;
      if (left <= 0) return setAim(() => to);
      setAim(() => (now: Size) => between(camera, to(now), 1 - left ** 3));
      frame.current = requestAnimationFrame(step);
    })();
  }

  useImperativeHandle(ref, () => ({
    fit: (places, insets, isAnimated) => glide(aimAt(places, insets), isAnimated ? FIT_MS : 0),
    moveTo: (region, durationMs) => glide(aimAt(cornersOf(region), NO_INSETS), durationMs),
  }));

  function change(next: (before: Camera) => Camera): void {
    cancelAnimationFrame(frame.current);
    setAim((before: Aim) => {
      const changed = next(before(size));
      return () => changed;
    });
  }

  return { camera, change };
}

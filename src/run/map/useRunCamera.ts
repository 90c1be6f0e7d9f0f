import { useEffect, useEffectEvent, useRef } from 'react';
import type { MapCamera } from '@/platform/map/types';
import { type MapPoint, mapPointKey } from '@/scheduling/mapPoint';

const FIT_AFTER_MS = 300;
/** A pin stands above its place, with its time on top. */
const INSETS = { top: 70, right: 46, bottom: 48, left: 46 };

interface MapState {
  isReady: boolean;
  cameLate: boolean;
  animate: boolean;
}

/**
 * Moves the camera to show all points whenever they change. Until then, a map that the user has moved stays as it is.
 */
export function useRunCamera(points: readonly MapPoint[], { isReady, cameLate, animate }: MapState) {
  const cameraRef = useRef<MapCamera>(null);
  const lastFramed = useRef('');
  // A map that got ready late may have missed the first camera move. With `cameLate`, the same points count as new.
  const framing = [cameLate, ...points.map(mapPointKey)].join('|');

  function fit(): void {
    if (!isReady || !points.length) return;
    lastFramed.current = framing;
    cameraRef.current?.fit(points, INSETS, animate);
  }

  const follow = useEffectEvent(() => framing !== lastFramed.current && fit());
  useEffect(() => {
    if (!isReady) return;
    const timer = setTimeout(() => follow(), FIT_AFTER_MS);
    return () => clearTimeout(timer);
  }, [isReady, framing, animate]);

  return { cameraRef, fit };
}

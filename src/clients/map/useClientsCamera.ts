import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import type { MapCamera } from '@/platform/map/types';
import { businessCountryRegion } from '@/run/map/mapStyle';
import {
  type ClientPin,
  type MatchSet,
  pinSignature,
  pinsToFrame,
  regionForPins,
  withoutOutliers,
} from '../details/clientPins';

const FRAME_AFTER_MS = 300;
const MOVE_MS = 350;

/**
 * Moves the map to the clients that the search finds, or else to all clients. Outliers are left out. The map moves by
 * itself only when the clients to show change.
 */
export function useClientsCamera(
  pins: readonly ClientPin[],
  matches: MatchSet,
  { isReady, cameLate }: { isReady: boolean; cameLate: boolean },
) {
  const cameraRef = useRef<MapCamera>(null);
  const [initialRegion] = useState(() => regionForPins(withoutOutliers(pins)) ?? businessCountryRegion());
  const frame = useMemo(() => withoutOutliers(pinsToFrame(pins, matches)), [pins, matches]);
  // A map that was ready late is moved once more.
  const signature = useMemo(() => `${cameLate}|${pinSignature(frame)}`, [cameLate, frame]);
  const lastFramed = useRef('');

  function recentre(): void {
    const region = isReady && regionForPins(frame);
    if (!region) return;
    lastFramed.current = signature;
    cameraRef.current?.moveTo(region, MOVE_MS);
  }

  const follow = useEffectEvent(() => signature !== lastFramed.current && recentre());
  useEffect(() => {
    if (!isReady) return;
    const timer = setTimeout(() => follow(), FRAME_AFTER_MS);
    return () => clearTimeout(timer);
  }, [isReady, signature]);

  return { cameraRef, initialRegion, recentre };
}

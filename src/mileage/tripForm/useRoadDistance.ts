import { useEffect, useRef, useState } from 'react';
import { useSameValue } from '@/app/ui/useSameValue';
import { useStableCallback } from '@/app/ui/useStableCallback';
import type { MapPoint } from '@/scheduling/mapPoint';
import { fetchMileageLegs, metresToMiles } from '@/utils/mileage/roadLegs';

export type RoadLookup = 'idle' | 'working' | 'ok' | 'failed';

interface Options {
  from: MapPoint | null;
  to: MapPoint | null;
  /** The form opens with a distance, which stays until `release` is called. */
  isKnown: boolean;
  onFound: (miles: number) => void;
}

/** Looks up how far it is by road when an end of the trip moves. */
export function useRoadDistance({ from, to, isKnown, onFound }: Options) {
  const [lookup, setLookup] = useState<RoadLookup>('idle');
  const isKept = useRef(isKnown);
  const ends = useSameValue({ from, to });
  const handOver = useStableCallback(onFound);

  useEffect(() => {
    if (isKept.current) return;
    setLookup(ends.from && ends.to ? 'working' : 'idle');
    if (!ends.from || !ends.to) return;
    let hasMoved = false;
    void roadMiles(ends.from, ends.to).then((miles) => {
      if (hasMoved || isKept.current) return;
      setLookup(miles ? 'ok' : 'failed');
      if (miles) handOver(miles);
    });
    return () => void (hasMoved = true);
  }, [ends, handOver]);

  return {
    lookup,
    /** Keeps the distance that the user types, even if a lookup is still running. */
    keep() {
      isKept.current = true;
      setLookup('idle');
    },
    release() {
      isKept.current = false;
    },
  };
}

async function roadMiles(from: MapPoint, to: MapPoint): Promise<number | null> {
  const road = (await fetchMileageLegs([from, to]))?.legs[0];
  return road?.provider ? metresToMiles(road.metres) : null;
}

import { useEffect, useRef, useState } from 'react';
import { Keyboard } from 'react-native';
import { useStableCallback } from '@/app/ui/useStableCallback';
import type { ChosenAddress, PlacePrediction } from './places';
import { fetchPlaceAddress } from './placesData';

/**
 * Looks up the position of a tapped place. Drops the result after another tap, or if the search was closed: the caller
 * may show another client by then.
 */
export function usePlaceChoice(
  token: string,
  onChosen: (chosen: ChosenAddress) => void,
  setFailed: (hasFailed: boolean) => void,
) {
  const [isResolving, setResolving] = useState(false);
  const taps = useRef(0);
  const handOver = useStableCallback(onChosen);
  useEffect(() => () => void (taps.current += 1), []);

  async function handleSelect(place: PlacePrediction) {
    const tap = ++taps.current;
    Keyboard.dismiss();
    setFailed(false);
    setResolving(true);
    const chosen = await fetchPlaceAddress(place, token).catch(() => null);
    if (tap !== taps.current) return;
    setResolving(false);
    if (chosen) handOver(chosen);
    else setFailed(true);
  }

  return { handleSelect, isResolving };
}

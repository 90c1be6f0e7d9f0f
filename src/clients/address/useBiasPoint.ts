import { useLoad } from '@/app/ui/useLoad';
import { useSameValue } from '@/app/ui/useSameValue';
import { findRecentPosition } from '@/platform/position';
import { biasPointOf, type BiasPoint } from './places';

/** The caller's point, else the phone's position once it is known. One object for as long as it stays put. */
export function useBiasPoint(wanted?: BiasPoint | null): BiasPoint | null {
  const given = biasPointOf(wanted?.lat, wanted?.lng);
  const isGiven = !!given;
  const { data: position } = useLoad(async () => (isGiven ? null : findRecentPosition()), [isGiven]);
  return useSameValue(given ?? biasPointOf(position?.lat, position?.lng));
}

import { useLoad } from '@/app/ui/useLoad';
import { useSameValue } from '@/app/ui/useSameValue';
import { findRecentPosition } from '@/platform/position';
import { biasPointOf, type BiasPoint } from './places';

/** The caller's point, or else the phone's position. Returns the same object until the point changes. */
export function useBiasPoint(wanted?: BiasPoint | null): BiasPoint | null {
  const given = biasPointOf(wanted?.lat, wanted?.lng);
  const isGiven = !!given;
  const { data: position } = useLoad(async () => (isGiven ? null : findRecentPosition()), [isGiven]);
  return useSameValue(given ?? biasPointOf(position?.lat, position?.lng));
}

import type { MileageContext, MileageTrip } from '@/utils/mileage/records';

export type TripSearchState =
  | { kind: 'idle' | 'searching' | 'failed' }
  | { kind: 'done'; rows: MileageTrip[]; capped: boolean };

interface TripSearch {
  text: string;
  setText: (text: string) => void;
  state: TripSearchState;
  /** Searches again at once. */
  refresh: () => void;
}

export const useTripSearch = (_ctx: MileageContext | null, _active: boolean): TripSearch => ({
  text: '',
  setText: () => {},
  state: { kind: 'idle' },
  refresh: () => {},
});

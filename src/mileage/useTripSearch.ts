import { useEffect, useState } from 'react';
import { useLoad } from '@/app/ui/useLoad';
import type { MileageContext } from '@/utils/mileage/records';
import { searchTrips } from '@/utils/mileage/tripData';
import { type CappedTrips, likePattern } from '@/utils/mileage/tripLists';

const SEARCH_DEBOUNCE_MS = 250;

export type TripSearchState = { kind: 'idle' | 'searching' | 'failed' } | ({ kind: 'done' } & CappedTrips);

const IDLE: TripSearchState = { kind: 'idle' };
const SEARCHING: TripSearchState = { kind: 'searching' };
const FAILED: TripSearchState = { kind: 'failed' };

/** The text in the log's search, and the trips that it finds. The text is empty whenever the search opens. */
export function useTripSearch(ctx: MileageContext | null, active: boolean) {
  const [text, setText] = useState('');
  /** The text when the typing last paused. Each pause searches anew, also for the same text. */
  const [query, setQuery] = useState({ text: '' });

  const [wasActive, setWasActive] = useState(active);
  if (active !== wasActive) {
    setWasActive(active);
    setText('');
    setQuery({ text: '' });
  }
  useEffect(() => {
    const timer = setTimeout(() => setQuery({ text }), SEARCH_DEBOUNCE_MS);
    return () => clearTimeout(timer);
  }, [text]);

  const isAsked = active && !!ctx && !!likePattern(query.text);
  const { data, failure, isLoading, reload } = useLoad(
    async (): Promise<TripSearchState> =>
      isAsked ? { kind: 'done', ...(await searchTrips(ctx, query.text)) } : IDLE,
    [isAsked, ctx, query],
  );
  const found = isLoading ? SEARCHING : failure ? FAILED : data;
  return { text, setText, state: (isAsked && found) || IDLE, refresh: reload };
}

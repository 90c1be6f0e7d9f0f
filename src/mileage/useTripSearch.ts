import { useEffect, useRef, useState } from 'react';
import { useStableCallback } from '@/app/ui/useStableCallback';
import type { MileageContext } from '@/utils/mileage/records';
import { searchTrips } from '@/utils/mileage/tripData';
import { type CappedTrips, likePattern } from '@/utils/mileage/tripLists';

const SEARCH_DEBOUNCE_MS = 250;

export type TripSearchState = { kind: 'idle' | 'searching' | 'failed' } | ({ kind: 'done' } & CappedTrips);

const IDLE: TripSearchState = { kind: 'idle' };

/** The text in the log's search, and the trips that it finds. The text is empty whenever the search opens. */
export function useTripSearch(ctx: MileageContext | null, active: boolean) {
  const [text, setText] = useState('');
  const [state, setState] = useState(IDLE);
  const searches = useRef(0);

  const [wasActive, setWasActive] = useState(active);
  if (active !== wasActive) {
    setWasActive(active);
    setText('');
    setState(IDLE);
  }

  const search = useStableCallback(async (): Promise<void> => {
    const number = ++searches.current;
    if (!ctx || !likePattern(text)) {
      setState(IDLE);
      return;
    }
    setState({ kind: 'searching' });
    const found = await searchTrips(ctx, text).then(
      (list): TripSearchState => ({ kind: 'done', ...list }),
      (): TripSearchState => ({ kind: 'failed' }),
    );
    if (number === searches.current) setState(found);
  });

  useEffect(() => {
    if (!active) {
      // Ignores an answer that is still on its way.
      searches.current += 1;
      return;
    }
    const timer = setTimeout(() => void search(), SEARCH_DEBOUNCE_MS);
    return () => clearTimeout(timer);
  }, [active, text, ctx, search]);

  const refresh = useStableCallback(async () => {
    if (active) await search();
  });

  return { text, setText, state, refresh };
}

import { useEffect, useRef, useState } from 'react';
import { useStableCallback } from '@/app/ui/useStableCallback';
import type { PlacePrediction } from './places';
import { searchPlaces, type SearchFailure, type SearchScope } from './placesData';

const LEAST_LETTERS = 3;
const TYPING_PAUSE_MS = 220;

interface Search {
  places: PlacePrediction[];
  isNearbyFirst: boolean;
  failure: SearchFailure | null;
  isSearching: boolean;
  /** A search has ended since the last keystroke. */
  hasSearched: boolean;
}

const NONE: Search = {
  places: [],
  isNearbyFirst: false,
  failure: null,
  isSearching: false,
  hasSearched: false,
};

/** Searches when the typing pauses. Only the newest search counts. */
export function usePlaceSearch(scope: SearchScope) {
  const [query, setQuery] = useState('');
  const [found, setFound] = useState(NONE);
  const running = useRef<AbortController>(undefined);
  const pause = useRef<ReturnType<typeof setTimeout>>(undefined);
  const isLongEnough = query.trim().length >= LEAST_LETTERS;

  const stop = useStableCallback(() => {
    clearTimeout(pause.current);
    running.current?.abort();
  });

  const search = useStableCallback(async () => {
    stop();
    if (!isLongEnough) return setFound(NONE);
    running.current = new AbortController();
    const { signal } = running.current;
    setFound((before) => ({ ...before, failure: null, isSearching: true }));
    const answer = await searchPlaces(query, scope, signal);
    if (signal.aborted) return;
    const outcome = Array.isArray(answer)
      ? { places: answer, isNearbyFirst: !!scope.bias }
      : { failure: answer };
    setFound({ ...NONE, ...outcome, hasSearched: true });
  });

  function type(text: string) {
    setQuery(text);
    setFound((before) => ({ ...before, failure: null, hasSearched: false }));
    clearTimeout(pause.current);
    pause.current = setTimeout(() => void search(), TYPING_PAUSE_MS);
  }

  // Once the position is known, searches again, so that nearby places come first.
  useEffect(() => {
    if (scope.bias) void search();
  }, [scope.bias, search]);

  useEffect(() => stop, [stop]);

  const { places, isNearbyFirst, failure, isSearching, hasSearched } = found;
  const foundNothing = isLongEnough && hasSearched && !isSearching && !places.length;
  return { query, type, retry: search, places, isNearbyFirst, failure, isSearching, foundNothing };
}

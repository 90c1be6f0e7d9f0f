/*
 * Turns the typed text into address suggestions. Each change of the text restarts a short timer
 * and aborts the request before it, so only the latest text can set the result. The result is
 * stored with the text it belongs to, which is how the hook knows whether a search is still due.
 */
import { useEffect, useState } from 'react';
import { resolvePlacesCountry, type BiasPoint, type PlacePrediction } from '@/clients/address/places';
import { canSearchPlaces, requestPlaces } from '@/clients/address/placesData';
import { getClientRegion } from '@/core/backend/state';
import { getCachedCountry } from '@/core/identity';

const LEAST_LETTERS = 3;
const MOST_PLACES = 4;
const TYPING_PAUSE_MS = 250;

const NONE: PlacePrediction[] = [];

/** Suggests addresses once the typing pauses. Empty if the search fails, as the user can also type the place. */
export function usePredictions(query: string, token: string, bias: BiasPoint | null) {
  const text = query.trim();
  const isSearched = text.length >= LEAST_LETTERS && canSearchPlaces();
  const [found, setFound] = useState({ text: '', places: NONE });

  useEffect(() => {
    if (!isSearched) return;
    const running = new AbortController();
    async function search(): Promise<void> {
      const country = resolvePlacesCountry(getCachedCountry(), getClientRegion());
      const places = await requestPlaces(text, { token, country, bias }, running.signal).catch(() => NONE);
      // An aborted request ends as an empty list through the `catch`. Without this check it could
      // overwrite the newer result.
      if (!running.signal.aborted) setFound({ text, places: places.slice(0, MOST_PLACES) });
    }
    const pause = setTimeout(() => void search(), TYPING_PAUSE_MS);
    return () => {
      clearTimeout(pause);
      running.abort();
    };
  }, [isSearched, text, token, bias]);

  // While the next search runs, the earlier places stay on show.
  return { places: isSearched ? found.places : NONE, isSearching: isSearched && found.text !== text };
}

import { useCallback, useEffect, useRef, useState } from 'react';

/** Taps on the map are ignored this long after a tap on a pin: some phones report one tap as both. */
const SAME_TOUCH_MS = 600;
/** A tap on the map takes effect after this time, as the phone may report a tap on a pin as a tap on the map first. */
const CLEAR_AFTER_MS = 250;

type Timer = ReturnType<typeof setTimeout>;

/** The tapped pin, until the user taps the map or changes the query. */
export function useSpotSelection(query: string) {
  const [selectedKey, setSelectedKey] = useState<string | null>(null);
  const [seenQuery, setSeenQuery] = useState(query);
  if (query !== seenQuery) {
    setSeenQuery(query);
    setSelectedKey(null);
  }

  const guard = useRef<Timer>(undefined);
  const clearing = useRef<Timer>(undefined);
  const stopTimers = useCallback(() => {
    clearTimeout(guard.current);
    clearTimeout(clearing.current);
  }, []);
  useEffect(() => stopTimers, [stopTimers]);

  const select = useCallback(
    (key: string) => {
      stopTimers();
      guard.current = setTimeout(() => (guard.current = undefined), SAME_TOUCH_MS);
      setSelectedKey(key);
    },
    [stopTimers],
  );

  function onMapPress(): void {
    if (guard.current) return;
    clearTimeout(clearing.current);
    clearing.current = setTimeout(() => setSelectedKey(null), CLEAR_AFTER_MS);
  }

  return { selectedKey, select, onMapPress };
}

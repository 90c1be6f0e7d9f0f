import { useEffect, useState } from 'react';

const SETTLE_MS = 400;

/**
 * True for a moment after a job has left the list. The next card moves up under the finger, and the second half
 * of a double tap on Done would finish that job too.
 */
export function useSettling(list: string, count: number): boolean {
  const [seen, setSeen] = useState({ list, count, isSettling: false });
  if (seen.list !== list || seen.count !== count) {
    setSeen({ list, count, isSettling: seen.list === list && count < seen.count });
  }
  useEffect(() => {
    if (!seen.isSettling) return undefined;
    const timer = setTimeout(() => setSeen((last) => ({ ...last, isSettling: false })), SETTLE_MS);
    return () => clearTimeout(timer);
  }, [seen]);
  return seen.isSettling;
}

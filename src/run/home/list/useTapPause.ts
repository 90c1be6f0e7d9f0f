import { useEffect, useState } from 'react';
import { choicesClosed } from '@/app/ui/TapGuard';

/** The taps of a slow double tap are half a second apart, and the list takes its time to draw. */
const SETTLE_MS = 700;

/**
 * True for a moment after cards have changed under the finger: the next card moves up, Done becomes Undo, or a sheet
 * leaves. Taps are then ignored: the second half of a double tap would finish another job, or open the same job again.
 */
export function useTapPause(list: string, cards: readonly string[]): boolean {
  const [seen, setSeen] = useState({ list, cards, isSettling: false });
  if (seen.list !== list || seen.cards.join() !== cards.join()) {
    const hasChanged = seen.cards.some((card, place) => card !== cards[place]);
    setSeen({ list, cards, isSettling: seen.list === list && (hasChanged || seen.isSettling) });
  }
  useEffect(() => choicesClosed.subscribe(() => setSeen((last) => ({ ...last, isSettling: true }))), []);
  useEffect(() => {
    if (!seen.isSettling) return undefined;
    const timer = setTimeout(() => setSeen((last) => ({ ...last, isSettling: false })), SETTLE_MS);
    return () => clearTimeout(timer);
  }, [seen]);
  return seen.isSettling;
}

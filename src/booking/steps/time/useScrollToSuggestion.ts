import { useRef } from 'react';
import type { ScrollHandle } from '@/app/ui/KeyboardSafeScrollView';
import type { StepTimeProps } from './types';

/** A card with a smaller offset is visible without scrolling, if the list has its full height. */
const IN_SIGHT = 360;
const ROOM_ABOVE = 300;
const CARD_HEIGHT = 120;

/**
 * Scrolls to a day's suggestion once. After that only the user scrolls, unless a question opens below the list and
 * would hide the selected suggestion.
 */
export function useScrollToSuggestion({ date, suggestedSlotKey, selectedSlot, manualTime }: StepTimeProps) {
  const list = useRef<ScrollHandle>(null);
  const listHeight = useRef(Infinity);
  const shown = useRef<{ suggestion: string; offset: number }>(undefined);
  const suggestion = `${date} ${suggestedSlotKey}`;

  function bringIntoView(offset: number): void {
    const room = Math.max(listHeight.current - CARD_HEIGHT, 0);
    if (offset <= Math.min(IN_SIGHT, room)) return;
    list.current?.scrollTo({ y: offset - Math.min(ROOM_ABOVE, room), animated: true });
  }

  function onSuggestionPlaced(offset: number): void {
    // The field of the manual time is at the top, and must stay in sight.
    if (manualTime?.enabled || shown.current?.suggestion === suggestion || offset <= 0) return;
    shown.current = { suggestion, offset };
    bringIntoView(offset);
  }

  function onListSized(height: number): void {
    const hasShrunk = height < listHeight.current;
    listHeight.current = height;
    if (!hasShrunk || manualTime?.enabled || selectedSlot?.key !== suggestedSlotKey) return;
    if (shown.current?.suggestion === suggestion) bringIntoView(shown.current.offset);
  }

  return { list, onSuggestionPlaced, onListSized };
}

import { useRef } from 'react';
import type { ScrollViewInstance } from 'react-native';
import type { StepTimeProps } from './types';

/** A card that begins within so many points can be seen as it is. */
const IN_SIGHT = 360;
const ROOM_ABOVE = 300;

/** Brings a day's suggestion into view once; from then on the list is the user's to scroll. */
export function useScrollToSuggestion({ date, suggestedSlotKey, manualTime }: StepTimeProps) {
  const list = useRef<ScrollViewInstance>(null);
  const shown = useRef<string>(undefined);

  function onSuggestionPlaced(offset: number): void {
    const suggestion = `${date} ${suggestedSlotKey}`;
    // The field of the manual time is at the top, and must stay in sight.
    if (manualTime?.enabled || shown.current === suggestion || offset <= 0) return;
    shown.current = suggestion;
    if (offset > IN_SIGHT) list.current?.scrollTo({ y: offset - ROOM_ABOVE, animated: true });
  }

  return { list, onSuggestionPlaced };
}

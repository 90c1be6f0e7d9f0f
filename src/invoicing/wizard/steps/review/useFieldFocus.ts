import { useEffect, useRef } from 'react';
import { useStableCallback } from '@/app/ui/useStableCallback';

/** Going from one field to the next, the first loses the focus a moment before the second gets it. */
const HANDOVER_MS = 300;

/** Handlers for a group of fields. `onLeave` is called when the focus has left them all. */
export function useFieldFocus(onLeave: () => void) {
  const leave = useStableCallback(onLeave);
  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(leaving.current), []);
  return {
    onFocus: () => clearTimeout(leaving.current),
    onBlur() {
      clearTimeout(leaving.current);
      leaving.current = setTimeout(leave, HANDOVER_MS);
    },
  };
}

export type FieldFocus = ReturnType<typeof useFieldFocus>;

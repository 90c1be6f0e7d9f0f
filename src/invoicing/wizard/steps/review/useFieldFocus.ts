import { useEffect, useRef } from 'react';
import { useStableCallback } from '@/app/ui/useStableCallback';

/** When the user goes to the next field, no field has the focus for a moment. */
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

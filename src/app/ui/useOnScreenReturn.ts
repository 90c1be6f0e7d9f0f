import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useRef } from 'react';
import { useStableCallback } from './useStableCallback';

/** Runs the action when the user comes back to the screen, but not when the screen opens. */
export function useOnScreenReturn(action: () => unknown): void {
  const hasLeft = useRef(false);
  const onReturn = useStableCallback(action);
  useFocusEffect(
    useCallback(() => {
      if (hasLeft.current) onReturn();
      return () => void (hasLeft.current = true);
    }, [onReturn]),
  );
}

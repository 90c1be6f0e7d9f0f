import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useRef } from 'react';
import { useStableCallback } from './useStableCallback';

/** Runs the action at each focus of the screen but the first, when everything is loading anyway. */
export function useOnReturn(action: () => unknown): void {
  const hasLeft = useRef(false);
  const onReturn = useStableCallback(action);
  useFocusEffect(
    useCallback(() => {
      if (hasLeft.current) onReturn();
      return () => void (hasLeft.current = true);
    }, [onReturn]),
  );
}

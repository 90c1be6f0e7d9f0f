import { useEffect, useRef } from 'react';

/** Whether the view is still mounted, for code that goes on after an `await`. */
export function useIsMounted() {
  const isOpen = useRef(true);
  useEffect(() => {
    isOpen.current = true;
    return () => void (isOpen.current = false);
  }, []);
  return isOpen;
}

import { useEffect, useRef } from 'react';

/** Whether the view is still there, for what ends after the user may have left it. */
export function useIsOpen() {
  const isOpen = useRef(true);
  useEffect(() => {
    isOpen.current = true;
    return () => void (isOpen.current = false);
  }, []);
  return isOpen;
}

import { useEffect, useRef } from 'react';
import type { NativeScrollEvent } from 'react-native';
import { onceLifted } from '../drag/onceLifted';
import type { UseScrollRest } from './types';

const STILL_MS = 150;

// A scroll event reads its values from the list only when the code uses them. If the list is gone by then, its width
// and its offset are 0, and the event must be ignored.
const isShown = (event: NativeScrollEvent) => event.layoutMeasurement.width > 0;

// In browsers, a pause in the scroll events counts as the end of a swipe.
export const useScrollRest: UseScrollRest = ({ onMove, onRest }) => {
  const scroll = useRef({ onRest, event: null as NativeScrollEvent | null, isHeld: false, timer: 0 });

  useEffect(() => void (scroll.current.onRest = onRest));

  function awaitRest(): void {
    const now = scroll.current;
    clearTimeout(now.timer);
    now.timer = window.setTimeout(() => {
      if (now.isHeld || !now.event) return;
      if (isShown(now.event)) now.onRest(now.event.contentOffset.x);
      now.event = null;
    }, STILL_MS);
  }

  return {
    onScroll({ nativeEvent }) {
      if (!isShown(nativeEvent)) return;
      scroll.current.event = nativeEvent;
      onMove(nativeEvent.contentOffset.x);
      awaitRest();
    },
    onTouchStart({ target }) {
      scroll.current.isHeld = true;
      onceLifted(target as unknown as Element, () => {
        scroll.current.isHeld = false;
        awaitRest();
      });
    },
  };
};

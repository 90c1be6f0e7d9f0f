import { useEffect, useRef } from 'react';
import type { UseScrollRest } from './types';

const STILL_MS = 150;

// Browsers don't tell when a swipe has run out: a pause in their scroll events stands for it.
export const useScrollRest: UseScrollRest = ({ onMove, onRest }) => {
  const scroll = useRef({ onRest, offset: null as number | null, isHeld: false, timer: 0 });

  useEffect(() => void (scroll.current.onRest = onRest));
  useEffect(() => () => clearTimeout(scroll.current.timer), []);

  function awaitRest(): void {
    const now = scroll.current;
    clearTimeout(now.timer);
    now.timer = window.setTimeout(() => {
      if (now.isHeld || now.offset === null) return;
      now.onRest(now.offset);
      now.offset = null;
    }, STILL_MS);
  }

  function letGo(): void {
    scroll.current.isHeld = false;
    awaitRest();
  }

  return {
    onScroll({ nativeEvent }) {
      scroll.current.offset = nativeEvent.contentOffset.x;
      onMove(nativeEvent.contentOffset.x);
      awaitRest();
    },
    onTouchStart: () => void (scroll.current.isHeld = true),
    onTouchEnd: letGo,
    onTouchCancel: letGo,
  };
};

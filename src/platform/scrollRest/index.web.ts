import { useEffect, useRef } from 'react';
import type { NativeScrollEvent } from 'react-native';
import { onceLifted } from '../drag/onceLifted';
import type { UseScrollRest } from './types';

const STILL_MS = 150;

// The figures of a scroll event are read from the list when they are asked for. A last event follows each scroll
// a little later, also from a list that is gone by then and so seems to stand at its start.
const isShown = (event: NativeScrollEvent) => event.layoutMeasurement.width > 0;

// Browsers don't tell when a swipe has run out: a pause in their scroll events stands for it.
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

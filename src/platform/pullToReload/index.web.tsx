import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { onceLifted } from '../drag/onceLifted';
import type { PullToReload as Pull } from './types';

const FAR_ENOUGH = 90;
const SPINNER = 40;

// Replaces React Native's `RefreshControl`, which does nothing in browsers. `children` is the whole list.
export const PullToReload: Pull = ({ refreshing, onRefresh, children }) => {
  const frame = useRef<HTMLDivElement>(null);
  const [pulled, setPulled] = useState(0);
  const reload = useEffectEvent(() => void onRefresh?.());

  useEffect(() => (frame.current ? followPulls(frame.current, setPulled, () => reload()) : undefined), []);

  const share = refreshing ? 1 : Math.min(pulled / FAR_ENOUGH, 1);
  return (
    <div ref={frame} style={FRAME}>
      {children}
      {share ? (
        <View style={[styles.spinner, { opacity: share, top: share * (SPINNER + 12) - SPINNER }]}>
          <ActivityIndicator color="#666666" />
        </View>
      ) : null}
    </div>
  );
};

/** Listens to the element itself: React would also pass on touches in the sheets that the rows open. */
function followPulls(frame: HTMLElement, onPull: (distance: number) => void, onLetGo: () => void) {
  let start: Touch | undefined;
  let distance = 0;
  const isAtTop = () => (frame.firstElementChild?.scrollTop ?? 0) <= 0;

  function begin({ touches, target }: TouchEvent): void {
    start = touches.length === 1 && isAtTop() ? touches[0] : undefined;
    onceLifted(target!, end);
  }
  function move({ touches: [touch] }: TouchEvent): void {
    if (!start || !touch) return;
    const down = touch.clientY - start.clientY;
    const isSwipe = Math.abs(touch.clientX - start.clientX) > down;
    distance = isAtTop() && !isSwipe ? down : 0;
    onPull(distance);
  }
  function end({ type }: Event): void {
    if (type === 'touchend' && distance >= FAR_ENOUGH) onLetGo();
    start = undefined;
    distance = 0;
    onPull(0);
  }

  const leaving = new AbortController();
  const options = { passive: true, signal: leaving.signal };
  frame.addEventListener('touchstart', begin, options);
  frame.addEventListener('touchmove', move, options);
  return () => {
    leaving.abort();
    distance = 0; // or lifting the finger later would reload
  };
}

const FRAME = {
  position: 'relative',
  display: 'flex',
  flexDirection: 'column',
  flex: 1,
  minHeight: 0,
  overflow: 'hidden',
} as const;

const styles = StyleSheet.create({
  spinner: {
    position: 'absolute',
    alignSelf: 'center',
    width: SPINNER,
    height: SPINNER,
    justifyContent: 'center',
    borderRadius: SPINNER / 2,
    backgroundColor: '#FFFFFF',
    boxShadow: '0 2px 6px rgba(0, 0, 0, 0.25)',
    pointerEvents: 'none',
  },
});

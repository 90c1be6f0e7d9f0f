import { useEffect, useState } from 'react';
import { Animated, PanResponder, Platform } from 'react-native';
import { useStableCallback } from './useStableCallback';

const TAKES_OVER_AT = 6;
const CLOSES_AT = 120;
/** A faster pull closes the sheet. In points per millisecond. */
const FLICK = 0.6;

/** Lets a finger pull a sheet down by its top, and close it. The top gets the `handlers`. */
export function useSheetDrag(visible: boolean, onClose: () => void) {
  const close = useStableCallback(onClose);
  const [drag] = useState(() => makeDrag(close));
  useEffect(() => {
    if (visible) drag.offset.setValue(0);
  }, [visible, drag]);
  return drag;
}

function makeDrag(close: () => void) {
  const offset = new Animated.Value(0);
  const useNativeDriver = Platform.OS !== 'web';
  const springBack = () => Animated.spring(offset, { toValue: 0, useNativeDriver }).start();
  const { panHandlers } = PanResponder.create({
    onStartShouldSetPanResponder: () => true,
    onMoveShouldSetPanResponderCapture: (_, { dx, dy }) => dy > TAKES_OVER_AT && dy > Math.abs(dx),
    onPanResponderMove: (_, { dy }) => offset.setValue(Math.max(dy, 0)),
    onPanResponderRelease(_, { dy, vy }) {
      if (dy <= CLOSES_AT && vy <= FLICK) springBack();
      else Animated.timing(offset, { toValue: 700, duration: 180, useNativeDriver }).start(() => close());
    },
    onPanResponderTerminate: springBack,
  });
  return { offset, handlers: panHandlers };
}

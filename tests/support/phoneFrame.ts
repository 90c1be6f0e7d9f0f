import type { Metrics } from 'react-native-safe-area-context';

/** For the `initialMetrics` of a `SafeAreaProvider`, which draws nothing until it knows them. */
export const phoneFrame: Metrics = {
  frame: { x: 0, y: 0, width: 390, height: 844 },
  insets: { top: 0, left: 0, right: 0, bottom: 0 },
};

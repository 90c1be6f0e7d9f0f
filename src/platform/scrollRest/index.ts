import type { UseScrollRest } from './types';

export const useScrollRest: UseScrollRest = ({ onMove, onRest }) => ({
  onScroll: ({ nativeEvent }) => onMove(nativeEvent.contentOffset.x),
  onMomentumScrollEnd: ({ nativeEvent }) => onRest(nativeEvent.contentOffset.x),
});

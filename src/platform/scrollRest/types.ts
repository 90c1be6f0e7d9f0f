import type { ScrollViewProps } from 'react-native';

/** Both listeners get the list's sideways scroll offset. */
interface Listeners {
  onMove: (offset: number) => void;
  /** The list stands still again, and no finger holds it. */
  onRest: (offset: number) => void;
}

/** Returns the props for a list that scrolls sideways. */
export type UseScrollRest = (listeners: Listeners) => ScrollViewProps;

import type { ScrollViewProps } from 'react-native';

/** Each hears how far the list is scrolled sideways. */
interface Listeners {
  onMove: (offset: number) => void;
  /** The list stands still again, and no finger holds it. */
  onRest: (offset: number) => void;
}

/** Answers the props for a list that scrolls sideways. */
export type UseScrollRest = (listeners: Listeners) => ScrollViewProps;

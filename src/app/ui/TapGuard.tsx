import { useEffect, useLayoutEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { listenersOf } from '@/core/store';

/** The taps of most double taps are less apart, and a practised hand chooses no sooner. */
const DOUBLE_TAP_MS = 450;

/** Lies over what it stands in and takes its taps; a list still scrolls. */
export const TapGuard = () => <View collapsable={false} style={StyleSheet.absoluteFill} />;

/** Tells when choices or a note have left the screen. The second half of a double tap on them meets what lay beneath. */
export const choicesLeft = listenersOf();

/** For what holds such choices. */
export const useChoicesLeaving = (visible: boolean): void =>
  useLayoutEffect(() => (visible ? choicesLeft.notify : undefined), [visible]);

/**
 * The same, until a double tap would be over. It keeps the second half of one from choosing what has just opened under
 * the finger, such as "Delete all".
 */
export function OpeningGuard() {
  const [isOver, setIsOver] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setIsOver(true), DOUBLE_TAP_MS);
    return () => clearTimeout(timer);
  }, []);
  return isOver ? null : <TapGuard />;
}

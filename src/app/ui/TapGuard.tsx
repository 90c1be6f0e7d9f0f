import { useEffect, useLayoutEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { listenersOf } from '@/core/store';

/** Most double taps are faster than this, and hardly anybody chooses sooner. */
const DOUBLE_TAP_MS = 450;

/** Covers its parent and swallows its taps. A list still scrolls. */
export const TapGuard = () => <View collapsable={false} style={StyleSheet.absoluteFill} />;

/**
 * Notifies when choices or a note have left the screen: the second half of a double tap would hit what was beneath
 * them.
 */
export const choicesLeft = listenersOf();

/** For views that show such choices. */
export const useChoicesLeaving = (visible: boolean): void =>
  useLayoutEffect(() => (visible ? choicesLeft.notify : undefined), [visible]);

/**
 * A `TapGuard` that lasts as long as a double tap. Its second half must not choose what has just opened under the
 * finger, such as "Delete all".
 */
export function OpeningGuard() {
  const [isOver, setIsOver] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setIsOver(true), DOUBLE_TAP_MS);
    return () => clearTimeout(timer);
  }, []);
  return isOver ? null : <TapGuard />;
}

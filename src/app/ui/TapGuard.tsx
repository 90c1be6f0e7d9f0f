import { useEffect, useLayoutEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { createListeners } from '@/core/store';

/** Most double taps are faster than this, and few deliberate taps are. */
const DOUBLE_TAP_MS = 450;

/** Covers its parent and swallows its taps. A list around it still scrolls. */
export const TapGuard = () => <View collapsable={false} style={StyleSheet.absoluteFill} />;

/**
 * Notifies when a list of choices or the form for a note has closed. Listeners then ignore the second tap of a double
 * tap, which would hit what is behind.
 */
export const choicesClosed = createListeners();

export const useNotifyChoicesClosed = (visible: boolean): void =>
  useLayoutEffect(() => (visible ? choicesClosed.notify : undefined), [visible]);

/**
 * A `TapGuard` that lasts as long as a double tap. The second tap must not choose what has just opened under the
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

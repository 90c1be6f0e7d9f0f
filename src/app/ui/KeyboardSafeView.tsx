import { useRef } from 'react';
import { StyleSheet, View, type ViewInstance, type ViewProps } from 'react-native';
import { useKeyboardOverlap } from './useKeyboardOverlap';

interface Props extends ViewProps {
  /** The free space above the keyboard. */
  gap?: number;
}

/** Fills its parent, and ends above the keyboard while one is open. */
export function KeyboardSafeView({ gap = 0, style, children, ...props }: Props) {
  const place = useRef<ViewInstance>(null);
  const { overlap, remeasure } = useKeyboardOverlap(place, gap);
  return (
    <View ref={place} collapsable={false} onLayout={remeasure} style={styles.place}>
      <View {...props} style={[styles.fill, style, overlap > 0 && { paddingBottom: overlap }]}>
        {children}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  // Leaves room for the field in use on small phones: what stands below goes behind the keyboard instead.
  place: { flex: 1, minHeight: 120 },
  fill: { flex: 1 },
});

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
    <View ref={place} collapsable={false} onLayout={remeasure} style={styles.fill}>
      <View {...props} style={[styles.fill, style, overlap > 0 && { paddingBottom: overlap }]}>
        {children}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });

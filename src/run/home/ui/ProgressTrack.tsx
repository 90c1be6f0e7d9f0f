import { StyleSheet, View } from 'react-native';
import { type ThemePalette, useThemedStyles } from '@/app/ui/theme';

/** A thin bar that takes the rest of its row. The figures stand near it. */
export function ProgressTrack({ done, total, color }: { done: number; total: number; color?: string }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View aria-hidden style={styles.track}>
      <View
        style={[
          styles.fill,
          { width: `${(100 * done) / (total || 1)}%` },
          !!color && { backgroundColor: color },
        ]}
      />
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    track: { flex: 1, height: 6, borderRadius: 3, overflow: 'hidden', backgroundColor: colors.border },
    fill: { height: '100%', borderRadius: 3, backgroundColor: colors.success },
  });

import { StyleSheet, View } from 'react-native';
import { Radius, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import type { SeasonalAgreement } from '../../types';

/** Hidden from screen readers: the figures are beside it in words. */
export function SeasonBar({ agreement }: { agreement: SeasonalAgreement }) {
  const styles = useThemedStyles(makeStyles);
  const { stage, visitsCompleted, totalVisits } = agreement;
  const percent = Math.min((visitsCompleted / Math.max(1, totalVisits)) * 100, 100);
  return (
    <View aria-hidden style={styles.track}>
      <View style={[styles.bar, stage === 'ended' && styles.ended, { width: `${percent}%` }]} />
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    track: { height: 6, overflow: 'hidden', borderRadius: Radius.sm, backgroundColor: colors.bgSecondary },
    bar: { height: '100%', backgroundColor: colors.success },
    ended: { backgroundColor: colors.textMuted },
  });

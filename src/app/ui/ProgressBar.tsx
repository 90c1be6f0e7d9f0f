import { StyleSheet, View } from 'react-native';
import { t } from '@/i18n/messages';
import { type ThemePalette, useThemedStyles } from './theme';

export function ProgressBar({ percent }: { percent: number }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View
      role="progressbar"
      aria-label={t('quickAdd.progress')}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.round(percent)}
      style={styles.track}
    >
      <View style={[styles.bar, { width: `${percent}%` }]} />
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    track: { height: 4, backgroundColor: colors.bgSecondary },
    bar: { height: '100%', backgroundColor: colors.primary },
  });

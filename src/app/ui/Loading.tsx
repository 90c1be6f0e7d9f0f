import { ActivityIndicator, StyleSheet } from 'react-native';
import { t } from '@/i18n/messages';
import { Spacing, useTheme } from './theme';

export function Loading() {
  const colors = useTheme();
  return (
    <ActivityIndicator
      aria-label={t('common.loading')}
      size="large"
      color={colors.textSecondary}
      style={styles.place}
    />
  );
}

const styles = StyleSheet.create({ place: { flexGrow: 1, padding: Spacing.xl } });

import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { RetryRow } from '@/app/ui/RetryRow';
import { Colors, Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { WeekData } from '../weekData';

/** Tells whether the days are still loading, or are the phone's copy. */
export function LoadStatusRow({ week: { loading, isOffline, refresh } }: { week: WeekData }) {
  if (isOffline && !loading) {
    return <RetryRow message={t('calendar.savedSchedule')} onRetry={refresh} style={styles.copy} />;
  }
  return (
    <View aria-live="polite" style={styles.row}>
      {loading ? <ActivityIndicator aria-hidden size="small" color={Colors.textSecondary} /> : null}
      <Text style={styles.text}>
        {t(loading ? 'calendar.loadingSchedule' : 'calendar.capacityIncludesTravel')}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  copy: { marginHorizontal: 12, marginVertical: Spacing.xs },
  row: { minHeight: 28, flexDirection: 'row', alignItems: 'center', gap: Spacing.sm, paddingHorizontal: 12 },
  text: { flex: 1, fontSize: 12, color: Colors.textSecondary },
});

import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { LinkButton } from '@/app/ui/LinkButton';
import { Colors, Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { WeekData } from '../weekData';

/** How far the days on screen can be trusted. */
export function StatusRow({ week: { loading, isOffline, refresh } }: { week: WeekData }) {
  const isCopy = isOffline && !loading;
  const usual = loading ? 'calendar.loadingSchedule' : 'calendar.capacityIncludesTravel';
  return (
    <View aria-live="polite" style={[styles.row, isCopy && styles.copyRow]}>
      {loading ? <ActivityIndicator aria-hidden size="small" color={Colors.textSecondary} /> : null}
      <Text style={[styles.text, isCopy && styles.copyText]}>
        {t(isCopy ? 'calendar.savedSchedule' : usual)}
      </Text>
      {isCopy ? <LinkButton label={t('common.retry')} onPress={refresh} /> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { minHeight: 28, flexDirection: 'row', alignItems: 'center', gap: Spacing.sm, paddingHorizontal: 12 },
  copyRow: { backgroundColor: Colors.warningBg },
  text: { flex: 1, fontSize: 12, color: Colors.textSecondary },
  copyText: { fontSize: 14, color: Colors.warningText },
});

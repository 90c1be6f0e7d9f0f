import { StyleSheet, View } from 'react-native';
import { getBusinessToday } from '@/app/businessDay';
import { t } from '@/i18n/messages';
import type { Calendar } from '../useCalendar';
import { Pill } from './Pill';

export function ViewRow({ calendar }: { calendar: Calendar }) {
  const { view, showView, density, switchDensity, select } = calendar;
  return (
    <View style={styles.row}>
      <Pill label={t('calendar.weekView')} selected={view === 'week'} onPress={() => showView('week')} />
      <Pill label={t('calendar.monthView')} selected={view === 'month'} onPress={() => showView('month')} />
      <View style={styles.gap} />
      {view === 'week' ? (
        <Pill
          label={t(density === 5 ? 'calendar.densityDetail' : 'calendar.densityCompact')}
          onPress={switchDensity}
        />
      ) : null}
      <Pill label={t('common.today')} onPress={() => select(getBusinessToday())} />
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: 6, paddingHorizontal: 12 },
  gap: { flex: 1 },
});

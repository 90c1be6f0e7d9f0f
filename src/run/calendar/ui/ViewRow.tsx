import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { getBusinessToday } from '@/core/businessDay';
import { t } from '@/i18n/messages';
import type { Calendar } from '../useCalendar';
import { Pill } from './Pill';

/** On a narrower screen, the buttons may not fit in one row. */
const ROOMY_FROM = 375;

export function ViewRow({ calendar }: { calendar: Calendar }) {
  const { view, showView, density, switchDensity, select } = calendar;
  const tight = useWindowDimensions().width < ROOMY_FROM;
  return (
    <View style={styles.row}>
      <Pill
        tight={tight}
        label={t('calendar.weekView')}
        selected={view === 'week'}
        onPress={() => showView('week')}
      />
      <Pill
        tight={tight}
        label={t('calendar.monthView')}
        selected={view === 'month'}
        onPress={() => showView('month')}
      />
      <View style={styles.gap} />
      {view === 'week' ? (
        <Pill
          tight={tight}
          label={t(density === 5 ? 'calendar.densityDetail' : 'calendar.densityCompact')}
          onPress={switchDensity}
        />
      ) : null}
      <Pill tight={tight} label={t('common.today')} onPress={() => select(getBusinessToday())} />
    </View>
  );
}

const styles = StyleSheet.create({
  // Large text takes two lines.
  row: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 6, paddingHorizontal: 12 },
  gap: { flex: 1 },
});

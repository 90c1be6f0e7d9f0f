import type { ReactNode } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { t } from '@/i18n/messages';
import { renderCalendarArrow } from '@/app/ui/calendarTheme';
import type { CalendarView } from '@/app/ui/monthGrid';

interface Props {
  view: CalendarView;
  onTurn: (steps: -1 | 1) => void;
  children: ReactNode;
}

const LABELS = {
  week: { left: 'calendar.previousWeek', right: 'calendar.nextWeek' },
  month: { left: 'calendar.previousMonth', right: 'calendar.nextMonth' },
} as const;

/** The name of a week or month, between the arrows to its neighbours. */
export function Pager({ view, onTurn, children }: Props) {
  const arrow = (direction: 'left' | 'right') => (
    <Pressable
      role="button"
      aria-label={t(LABELS[view][direction])}
      onPress={() => onTurn(direction === 'left' ? -1 : 1)}
      style={({ pressed }) => [styles.arrow, pressed && styles.pressed]}
    >
      {renderCalendarArrow(direction)}
    </Pressable>
  );
  return (
    <View style={styles.row}>
      {arrow('left')}
      {children}
      {arrow('right')}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  arrow: { width: 56, height: 48, alignItems: 'center', justifyContent: 'center' },
  pressed: { opacity: 0.3 },
});

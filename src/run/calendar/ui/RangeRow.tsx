import { useState } from 'react';
import { Pressable, StyleSheet, Text } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { boldText, Colors, Spacing } from '@/app/ui/theme';
import { onOneLine } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import { calendarRangeLabel, shiftCalendarDate } from '@/app/ui/monthGrid';
import type { Calendar } from '../useCalendar';
import { DatePicker } from './DatePicker';
import { Pager } from './Pager';

/** The chosen week or month, and controls to change it. */
export function RangeRow({ calendar }: { calendar: Calendar }) {
  const { view, select, week } = calendar;
  const { day } = calendar.selection;
  const [isPicking, setPicking] = useState(false);
  const range = calendarRangeLabel(day, view, getDateLocale());

  function pick(picked: string): void {
    select(picked);
    setPicking(false);
  }

  return (
    <>
      <Pager view={view} onTurn={(steps) => select(shiftCalendarDate(day, steps, view))}>
        <Pressable
          role="button"
          aria-label={`${range}, ${t('calendar.chooseDate')}`}
          onPress={() => setPicking(true)}
          style={({ pressed }) => [styles.range, pressed && styles.pressed]}
        >
          <Text numberOfLines={2} style={styles.label}>
            {range.split(' – ').map(onOneLine).join(' – ')}
          </Text>
          <Icon name="chevron-down" size={16} color={Colors.textSecondary} />
        </Pressable>
      </Pager>
      <DatePicker
        visible={isPicking}
        selected={day}
        today={week.today}
        onPick={pick}
        onClose={() => setPicking(false)}
      />
    </>
  );
}

const styles = StyleSheet.create({
  range: { flexShrink: 1, minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: Spacing.xs },
  pressed: { opacity: 0.5 },
  label: { flexShrink: 1, ...boldText(19), textAlign: 'center', color: Colors.textPrimary },
});

import { useState } from 'react';
import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { getDateLocale } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import { CALENDAR_THEME, renderCalendarArrow } from './calendarTheme';
import { calendarMonthWeeks, shiftCalendarDate } from './monthGrid';
import { getBusinessToday } from '@/core/businessDay';
import { chosenState } from './chosenState';
import { Colors, Fonts, Radius, Spacing } from './theme';

/** What a calendar shows for a day, besides its number. */
export interface DayMark {
  dotColor?: string;
  /** The background of the day, unless it is selected. */
  highlight?: string;
  disabled?: boolean;
}

export type DayMarks = Readonly<Record<string, DayMark>>;

interface Props {
  /** The calendar turns to this day's month. It opens on today's month if no day is selected. */
  selected?: string | null;
  /** The month to show, such as "2025-04", if the parent controls it. */
  month?: string;
  marks?: DayMarks;
  /** The marks are still loading. */
  isLoading?: boolean;
  /** The first and the last day that can be chosen. */
  minDate?: string;
  maxDate?: string;
  /** Smaller text. */
  compact?: boolean;
  onSelect: (day: string) => void;
  /** Called with the first day of the month that the user turned to. */
  onMonthChange?: (day: string) => void;
}

export function MonthCalendar(props: Props) {
  const {
    selected = null,
    marks = {},
    minDate = '',
    maxDate = '9999-12-31',
    compact,
    onSelect,
    onMonthChange,
  } = props;
  const today = getBusinessToday();
  const [shown, setShown] = useState({ selected, month: firstOfMonth(selected || today) });
  if (shown.selected !== selected) {
    setShown({ selected, month: selected ? firstOfMonth(selected) : shown.month });
  }
  const month = props.month ? `${props.month}-01` : shown.month;
  const sizes = compact ? compactSizes : undefined;
  const monthName = inWords({ month: 'long', year: 'numeric' });
  const dayName = inWords({ weekday: 'long', day: 'numeric', month: 'long', year: 'numeric' });
  const weekdayName = inWords({ weekday: 'short' });
  const weeks = calendarMonthWeeks(month);

  function turnTo(next: string): void {
    setShown({ selected, month: next });
    onMonthChange?.(next);
  }

  function arrow(direction: 'left' | 'right') {
    const next = shiftCalendarDate(month, direction === 'left' ? -1 : 1, 'month');
    const isOff = direction === 'left' ? month <= minDate : next > maxDate;
    return (
      <Pressable
        role="button"
        aria-label={t(direction === 'left' ? 'calendar.previousMonth' : 'calendar.nextMonth')}
        disabled={isOff}
        onPress={() => turnTo(next)}
        style={({ pressed }) => [styles.arrow, (pressed || isOff) && styles.dimmed]}
      >
        {renderCalendarArrow(direction)}
      </Pressable>
    );
  }

  function cell(day: string) {
    // Days of the months before and after are left out, as their marks may not be loaded.
    if (firstOfMonth(day) !== month) return <View key={day} style={styles.cell} />;
    const { dotColor, highlight, disabled } = marks[day] ?? {};
    const isOff = disabled || day < minDate || day > maxDate;
    const isSelected = day === selected;
    return (
      <Pressable
        key={day}
        role="button"
        aria-label={[dayName(day), day === today && t('common.today')].filter(Boolean).join(', ')}
        {...chosenState(isSelected)}
        disabled={isOff}
        onPress={() => onSelect(day)}
        style={({ pressed }) => [
          styles.cell,
          { backgroundColor: highlight },
          day === today && styles.today,
          isSelected && styles.selected,
          pressed && styles.dimmed,
        ]}
      >
        <Text
          style={[
            styles.number,
            sizes?.number,
            isOff ? styles.offNumber : styles.openNumber,
            day === today && !isOff && styles.todayNumber,
            isSelected && styles.selectedNumber,
          ]}
        >
          {Number(day.slice(-2))}
        </Text>
        <View style={[styles.dot, { backgroundColor: dotColor }]} />
      </Pressable>
    );
  }

  return (
    <View style={styles.calendar}>
      <View style={styles.row}>
        {arrow('left')}
        <Text role="heading" aria-live="polite" style={[styles.month, sizes?.month]}>
          {monthName(month)}
        </Text>
        {arrow('right')}
        {props.isLoading ? (
          <ActivityIndicator
            aria-label={t('common.loading')}
            color={Colors.textSecondary}
            style={styles.spinner}
          />
        ) : null}
      </View>
      <View aria-hidden style={styles.row}>
        {weeks[0]?.map((day) => (
          <Text key={day} style={[styles.weekday, sizes?.weekday]}>
            {weekdayName(day)}
          </Text>
        ))}
      </View>
      {weeks.map((week) => (
        <View key={week[0]} style={styles.row}>
          {week.map(cell)}
        </View>
      ))}
    </View>
  );
}

const firstOfMonth = (day: string) => `${day.slice(0, 7)}-01`;

function inWords(options: Intl.DateTimeFormatOptions) {
  const format = new Intl.DateTimeFormat(getDateLocale(), { ...options, timeZone: 'UTC' });
  return (day: string) => format.format(new Date(day));
}

// Light in every theme.
const styles = StyleSheet.create({
  calendar: { padding: Spacing.sm, borderRadius: Radius.md, backgroundColor: Colors.white },
  row: { flexDirection: 'row', alignItems: 'center' },
  arrow: { width: 48, height: 48, alignItems: 'center', justifyContent: 'center' },
  dimmed: { opacity: 0.3 },
  spinner: { position: 'absolute', right: 48 },
  month: {
    flex: 1,
    fontFamily: CALENDAR_THEME.textMonthFontFamily,
    fontSize: 17,
    textAlign: 'center',
    color: Colors.textPrimary,
  },
  weekday: {
    flex: 1,
    paddingVertical: Spacing.xs,
    fontFamily: CALENDAR_THEME.textDayHeaderFontFamily,
    fontSize: 13,
    textAlign: 'center',
    color: Colors.textSecondary,
  },
  cell: {
    flex: 1,
    height: 48,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderColor: 'transparent',
    borderRadius: Radius.sm,
  },
  today: { borderColor: CALENDAR_THEME.todayTextColor },
  selected: { backgroundColor: CALENDAR_THEME.selectedDayBackgroundColor },
  number: {
    fontFamily: CALENDAR_THEME.textDayFontFamily,
    fontSize: 18,
    lineHeight: 22,
  },
  // The font's thin lines vanish in sunlight: a tight shadow thickens them.
  openNumber: {
    color: Colors.black,
    textShadowColor: Colors.black,
    textShadowOffset: { width: 0.4, height: 0 },
    textShadowRadius: 0.6,
  },
  todayNumber: { color: CALENDAR_THEME.todayTextColor },
  offNumber: { color: Colors.textMuted },
  selectedNumber: { fontFamily: Fonts.bold, color: CALENDAR_THEME.selectedDayTextColor },
  dot: { position: 'absolute', bottom: 4, width: 7, height: 7, borderRadius: 4 },
});

const compactSizes = StyleSheet.create({
  number: { fontSize: 12 },
  month: { fontSize: 14 },
  weekday: { fontSize: 10 },
});

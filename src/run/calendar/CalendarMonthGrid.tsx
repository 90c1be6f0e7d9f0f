import { Pressable, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { monthOf } from '@/core/businessDay';
import { chosenState } from '@/app/ui/chosenState';
import { boldText, Colors, Fonts, Radius, Spacing } from '@/app/ui/theme';
import { dayInWords } from '@/i18n/dates';
import { useLanguage } from '@/i18n/language';
import { t, tPlural } from '@/i18n/messages';
import { calendarMonthWeeks } from '@/app/ui/monthGrid';

interface CalendarMark {
  /** How many jobs the day has */
  count: number;
  /** Shows how full the day is */
  color: string;
  /** How full the day is, in words for screen readers */
  summary: string;
}

interface Props {
  /** Any day of the month */
  month: string;
  selectedDate: string;
  today: string;
  locale: string;
  marks?: Readonly<Record<string, CalendarMark | undefined>>;
  onSelect: (day: string) => void;
}

const COUNT_HEIGHT = 15;

/** The weeks of one month, with the number of jobs under marked days. */
export function CalendarMonthGrid({ month, selectedDate, today, locale, marks = {}, onSelect }: Props) {
  useLanguage();
  const { fontScale } = useWindowDimensions();
  const weeks = calendarMonthWeeks(month);
  const longDate = new Intl.DateTimeFormat(locale, { dateStyle: 'full', timeZone: 'UTC' });

  function cell(day: string) {
    const mark = marks[day];
    const isSelected = day === selectedDate;
    const words = [
      longDate.format(new Date(day)),
      day === today && t('common.today'),
      mark && tPlural('calendar.jobsCount', mark.count),
      mark?.summary,
    ];
    const isOfMonth = monthOf(day) === monthOf(month);
    return (
      <Pressable
        key={day}
        role="button"
        aria-label={words.filter(Boolean).join(', ')}
        {...chosenState(isSelected)}
        onPress={() => onSelect(day)}
        style={({ pressed }) => [
          styles.cell,
          isSelected ? styles.selected : day === today && styles.today,
          pressed && styles.pressed,
        ]}
      >
        <Text style={[styles.number, !isOfMonth && styles.neighbour, isSelected && styles.onSelected]}>
          {Number(day.slice(-2))}
        </Text>
        <View style={[styles.mark, { minHeight: COUNT_HEIGHT * fontScale }]}>
          {mark && mark.count > 0 && (
            <>
              <View style={[styles.dot, { backgroundColor: isSelected ? Colors.white : mark.color }]} />
              <Text style={[styles.count, isSelected && styles.onSelected]}>{mark.count}</Text>
            </>
          )}
        </View>
      </Pressable>
    );
  }

  return (
    <View>
      <View aria-hidden style={styles.row}>
        {weeks[0]?.map((day) => (
          <Text key={day} style={styles.weekday}>
            {dayInWords(day, { weekday: 'short' }, locale)}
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

const styles = StyleSheet.create({
  row: { flexDirection: 'row' },
  weekday: {
    flex: 1,
    paddingVertical: Spacing.sm,
    ...boldText(13),
    textAlign: 'center',
    color: Colors.textSecondary,
  },
  cell: {
    flex: 1,
    minHeight: 54,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderColor: 'transparent',
    borderRadius: Radius.sm,
  },
  today: { borderColor: Colors.black },
  selected: { backgroundColor: Colors.black },
  pressed: { opacity: 0.5 },
  number: { ...boldText(17), color: Colors.textPrimary },
  neighbour: { fontFamily: Fonts.light, color: Colors.textSecondary },
  onSelected: { color: Colors.white },
  mark: { flexDirection: 'row', alignItems: 'center', gap: 3 },
  dot: { width: 7, height: 7, borderRadius: 4 },
  count: { fontSize: 12, lineHeight: COUNT_HEIGHT, color: Colors.textSecondary },
});

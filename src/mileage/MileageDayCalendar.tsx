/*
 * Shows a month calendar in a popup, with a coloured dot under days that have trips, and reports
 * the day that is picked. The hook at the end supplies the dots: opening the popup, choosing a day
 * or turning the month leads to showMonth, which takes the marks from its cache or from loadMarks.
 * Two refs decide whether an answer that arrives late may still be shown.
 */
import { useEffect, useRef, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { MonthCalendar } from '@/app/ui/MonthCalendar';
import { PopupCard } from '@/app/ui/PopupCard';
import { lightText, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { monthRange } from '@/utils/mileage/dates';
import { calendarMarks, type dayMarks } from '@/utils/mileage/tripLists';

type TripMarksByDay = ReturnType<typeof dayMarks>;

interface Props {
  visible: boolean;
  /** The day whose trips are shown */
  day: string;
  /** In the business's zone */
  today: string;
  /** Reads which days of a month have trips. Takes the month's first and last day. */
  loadMarks: (start: string, end: string) => Promise<TripMarksByDay>;
  /** When this number changes, each month's marks are read again the next time the month is shown. */
  refreshKey: number;
  /**
   * Adds the legend entry for days to check. The dots don't depend on it: they follow whatever
   * loadMarks returned.
   */
  showAttention: boolean;
  /**
   * Gets the day pressed in the calendar, or today from the button. The popup doesn't close itself
   * after a pick, so that is up to the caller.
   */
  onPick: (day: string) => void;
  onClose: () => void;
}

export function MileageDayCalendar(props: Props) {
  const { visible, day, today, showAttention, onPick, onClose } = props;
  useLanguage();
  const { black, danger } = useTheme();
  const styles = useThemedStyles(makeStyles);
  const { marks, showMonth } = useMonthMarks(props);
  const legend = (color: string, label: string) => (
    <View style={styles.legendItem}>
      <View style={[styles.dot, { backgroundColor: color }]} />
      <Text style={styles.legendText}>{label}</Text>
    </View>
  );
  // The calendar is keyed by the day, so another day mounts it afresh, while the effect in
  // useMonthMarks asks for the marks of that day's month.
  return (
    <PopupCard visible={visible} label={t('mileage.pickDay')} onClose={onClose} style={styles.card}>
      <MonthCalendar
        key={day}
        selected={day}
        maxDate={today}
        marks={calendarMarks(marks, { trip: black, attention: danger })}
        onSelect={onPick}
        onMonthChange={showMonth}
      />
      <View style={styles.legend}>
        {legend(black, t('mileage.calendarTrips'))}
        {showAttention ? legend(danger, t('mileage.calendarToCheck')) : null}
      </View>
      <View style={styles.buttons}>
        {day === today ? null : (
          <Button label={t('mileage.goToToday')} onPress={() => onPick(today)} style={styles.button} />
        )}
        <Button variant="quiet" label={t('common.close')} onPress={onClose} style={styles.button} />
      </View>
    </PopupCard>
  );
}

/** The days with trips in the viewed month. Each month is read once until `refreshKey` changes. */
function useMonthMarks({ visible, day, loadMarks, refreshKey }: Props) {
  const [marks, setMarks] = useState<TripMarksByDay>({});
  // The answers by first day of the month, with the key they were read under. It is a ref because
  // filling it needs no render.
  const known = useRef({ refreshKey, months: new Map<string, TripMarksByDay>() });
  const shownMonth = useRef('');

  // The effect below depends on this function. With a new identity on every render, the effect
  // would run again and bring back the marks of the chosen day's month after the user had turned
  // the page.
  const showMonth = useStableCallback(async (date: string): Promise<void> => {
    // A new key swaps the whole map instead of emptying it, so a read still under way fills the
    // old map and can't pass its marks off as new.
    if (known.current.refreshKey !== refreshKey) known.current = { refreshKey, months: new Map() };
    const { months } = known.current;
    const { start, end } = monthRange(date);
    shownMonth.current = start;
    try {
      // A failed read stores nothing, so the month is asked for again the next time it is shown.
      const found = months.get(start) ?? (await loadMarks(start, end));
      months.set(start, found);
      // The month alone isn't enough: if March is read again under a new key, the older March
      // answer has the same start, and just the comparison of maps keeps it out.
      if (shownMonth.current === start && known.current.months === months) setMarks(found);
    } catch {
      // The calendar works without its marks too.
    }
  });

  // A new refreshKey doesn't run this by itself; it takes effect at the next call of showMonth.
  useEffect(() => {
    if (visible) void showMonth(day);
  }, [visible, day, showMonth]);

  return { marks, showMonth };
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    // Light in every theme, as its calendar is.
    card: { backgroundColor: colors.white },
    legend: { flexDirection: 'row', justifyContent: 'center', gap: Spacing.md },
    legendItem: { flexDirection: 'row', alignItems: 'center', gap: Spacing.xs },
    legendText: { ...lightText(14), color: colors.black },
    dot: { width: 8, height: 8, borderRadius: 4 },
    buttons: { flexDirection: 'row', gap: Spacing.sm },
    button: { flex: 1 },
  });

import { useMemo } from 'react';
import { FlatList, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { monthOf } from '@/core/businessDay';
import { screenColumn } from '@/app/ui/column';
import { boldText, Colors, Spacing } from '@/app/ui/theme';
import { getDateLocale } from '@/i18n/locale';
import { t, tPlural } from '@/i18n/messages';
import { type DayCapacity, formatHours } from '@/scheduling/capacity';
import { CalendarMonthGrid } from '../CalendarMonthGrid';
import { calendarMonthDays } from '@/app/ui/monthGrid';
import type { Calendar } from '../useCalendar';
import type { WeekData } from '../weekData';
import { WeekJobCard } from '../WeekJobCard';

const MARGIN = 12;

/** The month's grid, and under it the jobs of the chosen day. */
export function MonthAgenda({ calendar }: { calendar: Calendar }) {
  const { week, capacityOf } = calendar;
  const { day } = calendar.selection;
  const { width } = useWindowDimensions();
  const { bottom } = useSafeAreaInsets();
  const locale = getDateLocale();
  const jobs = week.jobsByDay[day] ?? [];

  return (
    <FlatList
      data={jobs}
      keyExtractor={(job) => job.id}
      renderItem={({ item }) => (
        <View style={screenColumn}>
          <WeekJobCard
            job={item}
            columnWidth={width - 2 * MARGIN}
            onTap={calendar.tapJob}
            onLongPress={calendar.startMove}
            tzid={calendar.tzid}
          />
        </View>
      )}
      ListHeaderComponent={
        <>
          {/* The marks contain texts, so a new language needs new marks. */}
          <MarkedMonth key={locale} calendar={calendar} locale={locale} />
          <View style={styles.heading}>
            <Text role="heading" style={styles.day}>
              {new Date(day).toLocaleDateString(locale, { dateStyle: 'long', timeZone: 'UTC' })}
            </Text>
            <Text style={styles.load}>{capacityText(jobs.length, capacityOf(day))}</Text>
          </View>
        </>
      }
      ListEmptyComponent={<Text style={styles.empty}>{emptyText(week)}</Text>}
      contentContainerStyle={[styles.list, { paddingBottom: bottom + Spacing.md }]}
    />
  );
}

function MarkedMonth({ calendar, locale }: { calendar: Calendar; locale: string }) {
  const { capacityOf, select } = calendar;
  const { jobsByDay, today } = calendar.week;
  const { day: selected } = calendar.selection;
  const month = `${monthOf(selected)}-01`;
  const marks = useMemo(() => {
    const markOf = (day: string) => {
      const { color, phrase, bookedMinutes } = capacityOf(day);
      return {
        count: jobsByDay[day]?.length ?? 0,
        color,
        summary: `${phrase}, ${formatHours(bookedMinutes)}`,
      };
    };
    const busyDays = calendarMonthDays(month).filter((day) => jobsByDay[day]?.length);
    return Object.fromEntries(busyDays.map((day) => [day, markOf(day)]));
  }, [month, jobsByDay, capacityOf]);

  return (
    <CalendarMonthGrid
      month={month}
      selectedDate={selected}
      today={today}
      locale={locale}
      marks={marks}
      onSelect={select}
    />
  );
}

/** "3 jobs · Solid day · 4h 30m / 6h 40m" */
function capacityText(count: number, { phrase, bookedMinutes, maxMinutes }: DayCapacity): string {
  const jobs = tPlural('calendar.jobsCount', count);
  return count ? `${jobs} · ${phrase} · ${formatHours(bookedMinutes)} / ${formatHours(maxMinutes)}` : jobs;
}

function emptyText({ loading, isOffline }: WeekData): string {
  if (loading) return t('calendar.loadingSchedule');
  return t(isOffline ? 'calendar.noSavedJobs' : 'calendar.noJobsOnDay');
}

const styles = StyleSheet.create({
  list: { gap: Spacing.sm, paddingHorizontal: MARGIN },
  heading: {
    ...screenColumn,
    marginTop: Spacing.sm,
    paddingTop: MARGIN,
    borderTopWidth: 1,
    borderColor: Colors.border,
  },
  day: { ...boldText(20), color: Colors.textPrimary },
  load: { fontSize: 14, lineHeight: 20, color: Colors.textSecondary },
  empty: { paddingVertical: Spacing.lg, fontSize: 15, textAlign: 'center', color: Colors.textSecondary },
});

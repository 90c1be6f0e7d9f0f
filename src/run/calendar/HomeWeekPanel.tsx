/*
 * Shows seven day columns in a sideways scroll, starting from the Monday of the selected date. The
 * week data hook supplies jobs, capacity and loading state; one effect recenters it when the
 * selection changes, another refreshes it when the refresh key does. Jobs and capacity are
 * narrowed by the same crew filter, so a column's load matches its cards.
 */
import { useEffect, useRef } from 'react';
import { ScrollView, useWindowDimensions } from 'react-native';
import { daysFrom, mondayOf } from '@/core/businessDay';
import { Spacing, useTheme } from '@/app/ui/theme';
import type { PersonFilter } from '@/scheduling/runLead';
import { inHomeCrewScope } from '@/scheduling/runWorkload';
import { WeekDayColumn, type WeekDayColumnProps } from './WeekDayColumn';
import { useWeekData } from './weekData';

export interface HomeWeekProps {
  selectedDate: string;
  onDateSelect: (day: string) => void;
  onJobPress: WeekDayColumnProps['onTapJob'];
  crewFilter?: PersonFilter;
  /** The height of the columns */
  height: number;
  refreshKey?: unknown;
}

/** The week of the selected day, Monday to Sunday. Jobs can't be moved here. */
export function HomeWeekPanel({
  selectedDate,
  onDateSelect,
  onJobPress,
  crewFilter,
  height,
  refreshKey,
}: HomeWeekProps) {
  const { bgCard } = useTheme();
  const { width } = useWindowDimensions();
  const { recenter, refresh, ...week } = useWeekData({ radiusDays: 7 });
  // No day of the shown week is more than 6 days from the selected one: Sunday 15 March reaches
  // back to Monday 9 March.
  useEffect(() => recenter(selectedDate, 6), [recenter, selectedDate]);

  // Starts with the key of the first drawing, so that mounting doesn't refresh on top of the first
  // load.
  const loadedFor = useRef(refreshKey);
  useEffect(() => {
    // Comparing with the remembered key matters because the effect also runs when `refresh` itself
    // changes. A change from 1 to 2 refreshes once; a falsy key never does.
    if (refreshKey && refreshKey !== loadedFor.current) void refresh();
    loadedFor.current = refreshKey;
  }, [refreshKey, refresh]);

  // Five columns share the width inside the padding, or three in a window narrower than 360. The
  // week's other days are reached by scrolling.
  const columnWidth = Math.floor((width - 2 * Spacing.sm) / (width < 360 ? 3 : 5));
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      style={{ flexGrow: 0, backgroundColor: bgCard }}
      contentContainerStyle={{ paddingHorizontal: Spacing.sm }}
    >
      {daysFrom(mondayOf(selectedDate), 7).map((day) => (
        <WeekDayColumn
          key={day}
          isoDate={day}
          jobs={(week.jobsByDay[day] ?? []).filter((job) => inHomeCrewScope(job, crewFilter))}
          capacity={week.capacityForDay(day, crewFilter)}
          columnWidth={columnWidth}
          columnHeight={height}
          isToday={day === week.today}
          moveMode={false}
          movingJobId={null}
          onDrop={() => {}}
          onTapJob={onJobPress}
          onSelectDay={onDateSelect}
          unavailable={week.isOffline}
          loading={week.loading}
        />
      ))}
    </ScrollView>
  );
}

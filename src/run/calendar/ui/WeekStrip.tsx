import { memo, useEffect, useMemo, useRef, useState } from 'react';
import { FlatList } from 'react-native';
import { useLanguage } from '@/i18n/language';
import { useScrollRest } from '@/platform/scrollRest';
import { calendarIndexForDate, calendarIndexFromOffset } from '@/app/ui/monthGrid';
import type { Calendar } from '../useCalendar';
import { WeekDayColumn, type WeekDayColumnProps } from '../WeekDayColumn';
import { daysOf, type WeekRow } from '../weekSchedule';

interface Props {
  calendar: Calendar;
  columnWidth: number;
  columnHeight: number;
}

const NO_JOBS: WeekRow[] = [];

/**
 * The loaded days side by side, the chosen one at the left edge. Give it a new `key` for other days or another width.
 */
export function WeekStrip({ calendar, columnWidth, columnHeight }: Props) {
  const { week, selection, movingJob } = calendar;
  const { windowStart: start, windowEnd: end, loading } = week;
  const days = useMemo(() => daysOf({ start, end }), [start, end]);
  const [firstIndex] = useState(() => calendarIndexForDate(selection.day, days, days.indexOf(week.today)));
  const list = useRef<FlatList<string>>(null);
  /**
   * The selection that the strip has scrolled to. Until the strip reaches a new selection, scroll events are ignored:
   * they would replace it.
   */
  const reached = useRef<Calendar['selection']>(null);

  useEffect(() => {
    const index = days.indexOf(selection.day);
    if (loading || index < 0 || reached.current === selection) return;
    const frame = requestAnimationFrame(() => {
      list.current?.scrollToOffset({ offset: index * columnWidth, animated: false });
      reached.current = selection;
    });
    return () => cancelAnimationFrame(frame);
  }, [selection, days, loading, columnWidth]);

  function tell(listener: (day: string) => void, offset: number): void {
    if (reached.current !== selection) return;
    listener(days[calendarIndexFromOffset(offset, columnWidth, days.length)] ?? selection.day);
  }
  const scrolling = useScrollRest({
    onMove: (offset) => tell(calendar.onDayVisible, offset),
    onRest: (offset) => tell(calendar.select, offset),
  });

  return (
    <FlatList
      ref={list}
      horizontal
      data={days}
      keyExtractor={(day) => day}
      getItemLayout={(_, index) => ({ index, length: columnWidth, offset: index * columnWidth })}
      initialScrollIndex={firstIndex}
      initialNumToRender={calendar.density + 1}
      windowSize={5}
      snapToInterval={columnWidth}
      decelerationRate="fast"
      scrollEventThrottle={32}
      showsHorizontalScrollIndicator={false}
      {...scrolling}
      renderItem={({ item: day }) => (
        <StripDay
          isoDate={day}
          jobs={week.jobsByDay[day] ?? NO_JOBS}
          capacityOf={calendar.capacityOf}
          columnWidth={columnWidth}
          columnHeight={columnHeight}
          isToday={day === week.today}
          moveMode={!!movingJob && !loading}
          movingJobId={movingJob?.id ?? null}
          onTapJob={calendar.tapJob}
          onLongPressJob={calendar.startMove}
          onDrop={calendar.drop}
          onSelectDay={calendar.select}
          unavailable={week.isOffline}
          loading={loading}
          tzid={calendar.tzid}
        />
      )}
    />
  );
}

type DayProps = Omit<WeekDayColumnProps, 'capacity'> & Pick<Calendar, 'capacityOf'>;

/** Works out the capacity here: as a prop, it would be new each time and render every column again. */
const StripDay = memo(function StripDay({ capacityOf, ...column }: DayProps) {
  useLanguage();
  return <WeekDayColumn {...column} capacity={capacityOf(column.isoDate)} />;
});

import { useCallback, useEffect, useRef, useState } from 'react';
import { Temporal } from 'temporal-polyfill';
import { getBusinessToday, isIsoDay, monthOf } from '@/core/businessDay';
import type { DayMark, DayMarks } from '@/app/ui/MonthCalendar';
import { useSameValue } from '@/app/ui/useSameValue';
import { getCachedBusinessId } from '@/core/identity';
import type { MapPoint } from '@/scheduling/mapPoint';
import { fetchQuickAddWorkload, type QuickAddWorkload } from '@/scheduling/quickAddWorkload';
import type { PersonFilter } from '@/scheduling/runLead';
import { getHomeDayCapacity, inHomeCrewScope } from '@/scheduling/runWorkload';

const OVERDUE_AMBER = '#FDE68A';

interface Viewer {
  businessId: string;
  today: string;
  home?: MapPoint | null;
  crewFilter: PersonFilter;
}

/**
 * Marks the days with work. The dot's colour shows how full the day is. Amber behind a past day means unfinished work.
 */
export function monthMarks({ jobsByDate, capacity }: QuickAddWorkload, viewer: Viewer): DayMarks {
  const { businessId, today, home, crewFilter } = viewer;
  const marks: Record<string, DayMark> = {};
  for (const [day, jobs] of Object.entries(jobsByDate)) {
    const shown = jobs.filter((job) => inHomeCrewScope(job, crewFilter));
    if (!shown.length) continue;
    const isOverdue = day < today && shown.some((job) => job.status === 'pending');
    marks[day] = {
      dotColor: getHomeDayCapacity(day, jobs, capacity, home, businessId, crewFilter).color,
      highlight: isOverdue ? OVERDUE_AMBER : undefined,
    };
  }
  return marks;
}

interface Shown {
  selectedDate: string;
  homeCoords?: MapPoint | null;
  crewFilter?: PersonFilter;
  refreshKey?: unknown;
}

/** The marks for the month on screen. If a load fails, the old marks stay. */
export function useMonthMarks(isShown: boolean, { selectedDate, homeCoords, crewFilter, refreshKey }: Shown) {
  const home = useSameValue(homeCoords);
  const [marks, setMarks] = useState<DayMarks>({});
  const requests = useRef(0);
  const turnedTo = useRef<string>(null);

  const load = useCallback(
    (days: string[]) => {
      const request = ++requests.current;
      const businessId = getCachedBusinessId();
      if (!businessId || !days.every(isIsoDay)) return;
      const viewer = { businessId, today: getBusinessToday(), home, crewFilter };
      Promise.all(days.map((day) => fetchMarks(day, viewer)))
        .then((months) => request === requests.current && setMarks(Object.assign({}, ...months)))
        .catch(() => {});
    },
    [home, crewFilter],
  );

  // When the calendar opens, or another day is selected, it turns back to the selected day's month.
  useEffect(() => void (turnedTo.current = null), [isShown, selectedDate]);

  useEffect(() => {
    if (isShown) load(turnedTo.current ? [turnedTo.current, selectedDate] : [selectedDate]);
  }, [isShown, selectedDate, refreshKey, load]);

  function turnTo(day: string): void {
    turnedTo.current = monthOf(day) === monthOf(selectedDate) ? null : day;
    load([day]);
  }

  return { marks, turnTo };
}

async function fetchMarks(day: string, viewer: Viewer): Promise<DayMarks> {
  const first = Temporal.PlainDate.from(day).with({ day: 1 });
  const last = first.with({ day: first.daysInMonth });
  return monthMarks(
    await fetchQuickAddWorkload(viewer.businessId, first.toString(), last.toString()),
    viewer,
  );
}

import { useCallback, useEffect, useRef, useState } from 'react';
import { Temporal } from 'temporal-polyfill';
import { getBusinessToday, isIsoDay } from '@/app/businessDay';
import type { DayMark, DayMarks } from '@/app/ui/MonthCalendar';
import { useSameValue } from '@/app/ui/useSameValue';
import { getCachedBusinessId } from '@/core/identity';
import type { MapPoint } from '@/run/map/itinerary';
import { fetchQuickAddWorkload, type QuickAddWorkload } from '@/scheduling/quickAddWorkload';
import { getHomeDayCapacity, type HomeCrewFilter, inHomeCrewScope } from '@/scheduling/runWorkload';

const OVERDUE_AMBER = '#FDE68A';

interface Viewer {
  businessId: string;
  today: string;
  home?: MapPoint | null;
  crewFilter: HomeCrewFilter;
}

/** A dot in the colour of its load for each day with work, and amber behind past days with work left to do. */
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
  crewFilter?: HomeCrewFilter;
  refreshKey?: unknown;
}

/** The marks of the selected day's month, or of the one given to `loadMonth`. A failed load leaves the last ones. */
export function useMonthMarks(isShown: boolean, { selectedDate, homeCoords, crewFilter, refreshKey }: Shown) {
  const home = useSameValue(homeCoords);
  const [marks, setMarks] = useState<DayMarks>({});
  const requests = useRef(0);

  const loadMonth = useCallback(
    (day: string) => {
      const request = ++requests.current;
      const businessId = getCachedBusinessId();
      if (!businessId || !isIsoDay(day)) return;
      const month = Temporal.PlainDate.from(day);
      const dayOfMonth = (number: number) => month.with({ day: number }).toString();
      fetchQuickAddWorkload(businessId, dayOfMonth(1), dayOfMonth(month.daysInMonth))
        .then((workload) => {
          if (request !== requests.current) return;
          setMarks(monthMarks(workload, { businessId, today: getBusinessToday(), home, crewFilter }));
        })
        .catch(() => {});
    },
    [home, crewFilter],
  );

  useEffect(() => {
    if (isShown) loadMonth(selectedDate);
  }, [isShown, selectedDate, refreshKey, loadMonth]);

  return { marks, loadMonth };
}

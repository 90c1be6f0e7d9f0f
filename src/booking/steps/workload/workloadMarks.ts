import { isoDayWeekday } from '@/core/businessDay';
import type { DayMark, DayMarks } from '@/app/ui/MonthCalendar';
import { calendarMonthDays } from '@/app/ui/monthGrid';
import { getMaxMinutesForDay } from '@/scheduling/capacity';
import type { QuickAddWorkload } from '@/scheduling/quickAddWorkload';
import { capacityOfRuns, getRunWorkload } from '@/scheduling/runWorkload';
import type { MaybePlaced } from '@/scheduling/travel';

/**
 * A dot in the colour of its load for each day with work. Free days of `month`, such as "2025-04", can't be chosen if
 * their weekday isn't worked.
 */
export function workloadMarks(
  workload: QuickAddWorkload | null | undefined,
  month: string,
  home: MaybePlaced | null | undefined,
  businessId: string | null | undefined,
): DayMarks {
  if (!workload) return {};
  const { jobsByDate, capacity, inactiveDows } = workload;
  const marks: Record<string, DayMark> = {};
  for (const day of calendarMonthDays(`${month}-01`)) {
    if (day.startsWith(month) && inactiveDows.has(isoDayWeekday(day))) marks[day] = { disabled: true };
  }
  for (const [day, jobs] of Object.entries(jobsByDate)) {
    const maxMinutes = getMaxMinutesForDay(capacity, isoDayWeekday(day));
    marks[day] = { dotColor: capacityOfRuns(getRunWorkload(jobs, home, businessId), maxMinutes).color };
  }
  return marks;
}

import { isoDayWeekday } from '@/core/businessDay';
import type { DayMark, DayMarks } from '@/app/ui/MonthCalendar';
import { calendarMonthDays } from '@/app/ui/monthGrid';
import { getMaxMinutesForDay } from '@/scheduling/capacity';
import type { QuickAddWorkload } from '@/scheduling/quickAddWorkload';
import { capacityOfRuns, getRunWorkload } from '@/scheduling/runWorkload';
import type { MaybePlaced } from '@/scheduling/travel';

/**
 * Marks each day that has jobs with a dot, whose colour shows the load. Free days of `month` ("2025-04") are disabled
 * if the business doesn't work on that weekday.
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

import type { ScheduleDay, WeekForm, WorkSchedule } from '../types';

// The working week as it is stored, and as the owner types it. Weekdays count from Sunday, 0.

const STANDARD_HOURS = 7;

export type DayRow = Omit<WorkSchedule, 'user_id' | 'off_since'>;

export function normalizeHours(text: string, fallback = STANDARD_HOURS): number {
  const hours = Number.parseFloat(text.replace(',', '.'));
  return Number.isFinite(hours) ? Math.min(Math.max(hours, 0), 24) : fallback;
}

const minutesOf = (hours: number) => Math.round(hours * 60);
const hoursText = (minutes: number) => String(Math.round(minutes / 6) / 10);

/** A whole week. Days without a row have `hours` of work. */
export function seedSchedule7Days(
  rows: readonly DayRow[] | null,
  hours: number,
  startTime: string,
): ScheduleDay[] {
  return Array.from({ length: 7 }, (_, day_of_week) => {
    const row = rows?.findLast((each) => each.day_of_week === day_of_week);
    const max_minutes = row?.max_minutes ?? minutesOf(hours);
    return {
      day_of_week,
      is_active: row?.is_active !== false,
      max_minutes,
      start_time: row?.start_time || startTime,
      hours: row ? hoursText(max_minutes) : String(hours),
    };
  });
}

type Week = Pick<WeekForm, 'defaultHours' | 'useCustomSchedule' | 'userSchedule'>;

/** The minutes that most working days have. */
function standardMinutes(rows: readonly DayRow[]): number | undefined {
  const lengths = rows
    .filter(({ is_active }) => is_active !== false)
    .map(({ max_minutes }) => max_minutes ?? minutesOf(STANDARD_HOURS))
    .filter((minutes) => minutes > 0);
  const daysOf = (length: number) => lengths.filter((minutes) => minutes === length).length;
  return lengths.sort((a, b) => daysOf(b) - daysOf(a))[0];
}

/** The week's form for the stored days. `held`, the form so far, fills in what they lack. */
export function readWeek(rows: readonly DayRow[], held: Pick<WeekForm, 'defaultHours' | 'startTime'>): Week {
  const lengths = rows.map(({ max_minutes }) => max_minutes ?? minutesOf(STANDARD_HOURS));
  const useCustomSchedule =
    rows.some(({ is_active }) => is_active === false) || lengths.some((minutes) => minutes !== lengths[0]);
  const standard = standardMinutes(rows);
  const hours = standard ? standard / 60 : normalizeHours(held.defaultHours);
  return {
    useCustomSchedule,
    defaultHours: standard ? hoursText(standard) : held.defaultHours,
    userSchedule: seedSchedule7Days(rows, hours, held.startTime),
  };
}

export function weekToWrite(week: Week, startTime: string): DayRow[] {
  const standard = normalizeHours(week.defaultHours);
  return week.userSchedule.map(({ day_of_week, is_active, hours }) => ({
    day_of_week,
    is_active: !week.useCustomSchedule || is_active,
    max_minutes: minutesOf(week.useCustomSchedule ? normalizeHours(hours, standard) : standard),
    start_time: startTime,
  }));
}

/** Whether `rows` have all days of `written`, unchanged. */
export const isSameWorkingWeek = (written: readonly DayRow[], rows: readonly DayRow[]): boolean =>
  written.every((day) => {
    const row = rows.find(({ day_of_week }) => day_of_week === day.day_of_week);
    return (
      row?.is_active === day.is_active &&
      row.max_minutes === day.max_minutes &&
      row.start_time === day.start_time
    );
  });

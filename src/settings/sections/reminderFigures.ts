const MAX_DAY = 90;
const MOST_REMINDERS = 5;

export const boundedNotifyDay = (day: number): number => Math.min(Math.max(day, 1), MAX_DAY);

const isDay = (day: number): boolean => day >= 1 && day <= MAX_DAY;

/** The days in a typed list, whatever stands between them. */
export function readReminderDays(typed: string): number[] {
  const days = (typed.match(/\d+/g) ?? []).map(Number).filter(isDay);
  return [...new Set(days)].sort((a, b) => a - b).slice(0, MOST_REMINDERS);
}

/** The typed day, brought into the range when the field is left. Null until the text is a valid day. */
export function readNotifyDay(typed: string, isLeft = false): number | null {
  const day = Number.parseInt(typed, 10);
  if (isLeft && !Number.isNaN(day)) return boundedNotifyDay(day);
  return isDay(day) ? day : null;
}

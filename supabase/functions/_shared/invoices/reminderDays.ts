export interface ReminderSettings {
  reminder_cadence: string;
  reminder_schedule_days: unknown;
}

export const REMINDER_DAYS = [3, 7, 10];

/** After how many days clients are reminded of an unpaid invoice. */
export function effectiveReminderDays(profile: ReminderSettings): number[] {
  const { reminder_cadence: cadence, reminder_schedule_days: chosen } = profile;
  if (cadence === 'gentle') return [7];
  if (cadence !== 'advanced' || !Array.isArray(chosen)) return REMINDER_DAYS;
  const days = chosen.filter((day) => Number.isInteger(day) && Number(day) >= 1 && Number(day) <= 90);
  const first = [...new Set(days.map(Number))].sort((a, b) => a - b).slice(0, 5);
  return first.length ? first : REMINDER_DAYS;
}

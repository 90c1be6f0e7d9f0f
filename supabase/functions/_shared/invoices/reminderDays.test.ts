import { expect, test } from 'vitest';
import { effectiveReminderDays } from './reminderDays.ts';

test.each([
  ['advanced', [10, 3, 3, 0, 91, 7.5, 45], [3, 10, 45]],
  ['advanced', [60, 50, 40, 30, 20, 10, 5], [5, 10, 20, 30, 40]],
  ['advanced', [0, '7'], [3, 7, 10]],
  ['gentle', [1, 2], [7]],
  ['standard', [1, 2], [3, 7, 10]],
] as const)('%s reminders on the days %j go out on %j', (reminder_cadence, days, expected) => {
  expect(effectiveReminderDays({ reminder_cadence, reminder_schedule_days: [...days] })).toEqual(expected);
});

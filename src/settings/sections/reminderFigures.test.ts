/*
 * Checks how typed reminder days are read, and that the English and Spanish cadence texts name the
 * days the shared server code works out.
 */
import { expect, test } from 'vitest';
import { effectiveReminderDays } from '../../../supabase/functions/_shared/invoices/reminderDays';
import { en } from '@/i18n/catalog/en';
import { es } from '@/i18n/catalog/es';
import { readNotifyDay, readReminderDays } from './reminderFigures';

// In the fourth row six days are valid. Sorting comes before the cut to five, so 30 is the one
// dropped.
test.each([
  ['0, 95, 45', [45]],
  ['3.5', [3, 5]],
  ['10 3 3 7', [3, 7, 10]],
  ['30,6,5,4,3,2', [2, 3, 4, 5, 6]],
  ['soon', []],
])('"%s" means the days %j', (typed, days) => {
  expect(readReminderDays(typed)).toEqual(days);
});

test.each([
  ['21', 21, 21],
  ['0', null, 1],
  ['120', null, 90],
  ['', null, null],
])('a day typed as "%s" is %j, and %j once the field is left', (typed, read, left) => {
  expect([readNotifyDay(typed), readNotifyDay(typed, true)]).toEqual([read, left]);
});

test.each([
  ['gentle', 'notifCadenceGentleDesc'],
  ['standard', 'notifCadenceStandardDesc'],
] as const)('the words for %s reminders name their days', (reminder_cadence, text) => {
  // With no days of its own, the schedule follows from the cadence.
  const days = effectiveReminderDays({ reminder_cadence, reminder_schedule_days: null });
  for (const { settings } of [en, es]) expect(settings[text].match(/\d+/g)?.map(Number)).toEqual(days);
});

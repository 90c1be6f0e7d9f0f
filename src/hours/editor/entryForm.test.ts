import { expect, test } from 'vitest';
import type { TextKey } from '@/i18n/messages';
import { type EntryForm, type FormErrors, readShift, withColon } from './entryForm';

const read = (clockIn: string, clockOut = '', fields: Partial<EntryForm> = {}) => {
  const rest = { userId: 'tom', name: 'Tom', day: '2024-10-05', entryId: null, days: [], hadOpenEnd: true };
  const form = { ...rest, clockIn, clockOut, endsNextDay: false, errors: {}, ...fields };
  return readShift(form, 'Australia/Sydney');
};

test.each([
  ['0730', '07:30'],
  ['07:3', '07:3'],
  ['73', '73'],
  ['7.30 am', '73:0'],
  ['073015', '07:30'],
])('“%s” shows as “%s”', (typed, shown) => expect(withColon(typed)).toBe(shown));

test('a shift is read by the clocks of the business, past midnight too', () => {
  expect(read('07:30')).toEqual({ clock_in: '2024-10-04T21:30:00.000Z', clock_out: null });
  expect(read('22:00', '06:00', { endsNextDay: true })).toEqual({
    clock_in: '2024-10-05T12:00:00.000Z',
    clock_out: '2024-10-05T19:00:00.000Z',
  });
});

test('a shift that ended when an hour came twice keeps its length while its start is corrected', () => {
  const recorded = { clock_in: '2024-04-06T11:00:12+00:00', clock_out: '2024-04-06T16:30:45+00:00' };
  const night = { day: '2024-04-06', endsNextDay: true, recorded };
  expect(read('21:00', '02:30', night)).toEqual({
    clock_in: '2024-04-06T10:00:00.000Z',
    clock_out: '2024-04-06T16:30:00.000Z',
  });
});

test.each<[string, Parameters<typeof read>, keyof FormErrors, TextKey]>([
  ['no start', ['', '15:30'], 'clockIn', 'timesheets.clockInNeeded'],
  ['a start that is no time', ['73:0'], 'clockIn', 'timesheets.invalidClockInTime'],
  ['an end that is no time', ['07:30', '24:00'], 'clockOut', 'timesheets.invalidClockOutTime'],
  ['an end before the start', ['22:00', '02:00'], 'clockOut', 'timesheets.clockOutAfterClockInNextDay'],
  ['a skipped hour', ['02:30', '', { day: '2024-10-06' }], 'clockIn', 'timesheets.timeInDstGap'],
  [
    'a skipped hour of the next day',
    ['22:00', '02:30', { endsNextDay: true }],
    'clockOut',
    'timesheets.timeInDstGap',
  ],
])('%s is refused below its field', (_case, typed, field, error) => {
  expect(read(...typed)).toEqual({ errors: { [field]: error } });
});

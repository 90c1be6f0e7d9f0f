import { expect, test, vi } from 'vitest';
import { setCachedCountry } from '@/core/identity';
import { formatAppointmentTime } from './appointmentTime';

test.each([
  ['00:05', '12:05 AM'],
  ['06:00', '6:00 AM'],
  ['12:00', '12:00 PM'],
  ['14:30:00', '2:30 PM'],
  ['9:30', '9:30'],
  ['24:00', '24:00'],
  ['', ''],
])('the appointment time "%s" reads "%s"', (time, text) => {
  setCachedCountry('US');
  expect(formatAppointmentTime(time)).toBe(text);
});

test('the half of the day is whole where the platform splits it at its full stops', () => {
  setCachedCountry('CA');
  const { prototype } = Intl.DateTimeFormat;
  const formatToParts: Intl.DateTimeFormat['formatToParts'] = Reflect.get(prototype, 'formatToParts');
  vi.spyOn(prototype, 'formatToParts').mockImplementation(function (this: Intl.DateTimeFormat, date) {
    return formatToParts.call(this, date).map((part) => ({ ...part, value: part.value.split('.')[0]! }));
  });
  expect(formatAppointmentTime('09:30')).toBe('9:30 a.m.');
  vi.restoreAllMocks();
});

import { expect, test } from 'vitest';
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

import { afterEach, expect, test, vi } from 'vitest';
import { clearAllAuthCaches, setCachedBusinessId, setCachedRole, setCachedTzid } from '@/core/identity';
import { setLookupLanguage } from '@/i18n/messages';
import { setMessageTemplatesCache } from '@/messaging/templates/store';
import { aRunJob } from '../../../../tests/support/runJobs.ts';
import { arrivalMessage, arrivalToTell, withOnMyWayArrival, getArrivalWindow, parseHHMM } from './arrival';
import type { RunJob } from './types';

afterEach(() => {
  vi.useRealTimers();
  clearAllAuthCaches();
  setLookupLanguage('en');
});

test.each([
  [' 7:05:30', { hour: 7, minute: 5 }],
  ['24:00', null],
  ['9:60', null],
  ['905', null],
])('"%s" as a time', (text, time) => {
  expect(parseHHMM(text)).toEqual(time);
});

test.each([
  ['~ 23:50 - --:--', '23:50 - 00:05', '23:50 - 00:05'],
  ['09:15', '09:15', '09:15'],
  ['~ --:-- - 00:20', '~ --:-- - 00:20', null],
])('the arrival in the window %s', (window, arrival, told) => {
  // It is late on the evening before.
  const now = { todayKey: '2025-01-05', nowMinutes: 22 * 60 };
  const job = { calculated_window: window, scheduled_date: '2025-01-06' };
  expect([getArrivalWindow(window), arrivalToTell(job, now)]).toEqual([arrival, told]);
});

test.each<[string, Partial<RunJob>, RegExp]>([
  ['07:14', {}, /^Hi Ada, .* Lawn mowing later today \(approx 09:15 - 09:30\)/],
  ['07:15', {}, /heading to you now .*\(ETA ~ 09:15 - 09:30\)/],
  ['09:30', {}, /\(ETA ~ 09:15 - 09:30\)/],
  ['09:31', {}, /heading to you now .*\(ETA ~ soon\)/],
  ['23:59', { calculated_window: '~ 23:50 - --:--' }, /\(ETA ~ 23:50 - 00:05\)/],
  ['07:00', { calculated_window: '~ --:-- - --:--' }, /\(ETA ~ soon\)/],
  [
    '07:00',
    { calculated_window: undefined, clientName: ' ', service_type: '' },
    /^Hi there, .* the service\. \(ETA ~ soon\)/,
  ],
  ['07:00', { scheduled_date: '2025-01-05' }, /^$/],
  ['07:00', { status: 'completed' }, /^$/],
  ['07:00', { scheduled_date: '2025-01-12' }, /booked in for the Lawn mowing on Sunday\./],
  ['07:00', { scheduled_date: '2025-01-13' }, /booked in for the Lawn mowing on Monday,? 13 Jan\./],
])("at %s on the business's clock, a client with %o is told in English", async (time, fields, text) => {
  vi.setSystemTime(`2025-01-06T${time}+10:00`);
  setCachedTzid('Australia/Brisbane');
  setLookupLanguage('es');
  expect(await arrivalMessage(aRunJob(fields))).toMatch(text);
});

test.each([
  ['to a later stop first, without its planned time', '2025-01-06T08:14', undefined],
  ['as planned', '2025-01-06T08:15', '~ 09:15 - 09:15'],
  ['after a break, with the end of the drive', '2025-01-06T10:00', '~ 10:07 - 10:07'],
  ['the evening before, with its planned time', '2025-01-05T18:00', '~ 09:15 - 09:45'],
])('a visit is announced %s', (_case, now, window) => {
  vi.setSystemTime(`${now}+10:00`);
  setCachedTzid('Australia/Brisbane');
  expect(withOnMyWayArrival(aRunJob({ travel_time: 7 })).calculated_window).toBe(window);
});

test.each([
  ['12 Fern Lane', 'On my way (12 Fern Lane)'],
  ['No Address', 'On my way'],
  ['Sin dirección', 'On my way'],
])('a business that names the address tells the client of "%s": %s', async (address, text) => {
  setCachedRole('admin');
  setCachedBusinessId('mowing');
  setMessageTemplatesCache('mowing', { eta_now: 'On my way ({address})' });
  const job = aRunJob({ address, scheduled_date: null, calculated_window: undefined });
  expect(await arrivalMessage(job)).toBe(text);
});

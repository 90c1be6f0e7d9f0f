import { beforeEach, expect, test } from 'vitest';
import { setCachedCountry, setCachedTzid } from '@/core/identity';
import { setClock } from '../../../tests/support/clock';
import type { AutoTimerStatus } from '@/timer/autoTimerStatus';
import { arrivalTime, timerLine, type TimerOnPhone } from './timerLine';

const running: TimerOnPhone = {
  isOn: true,
  permission: 'granted',
  isKilled: false,
  needsUpdate: false,
  hasProblem: false,
};
const off = { ...running, isOn: false };

test.each<[phone: TimerOnPhone, state: AutoTimerStatus['state'], count: number, line: RegExp]>([
  [running, 'ready', 1, /^Ready for 1 job today/],
  [running, 'ready', 0, /^On — no jobs/],
  [running, 'checking', 3, /^Checking/],
  [running, 'error', 3, /^Could not refresh/],
  [{ ...running, hasProblem: true }, 'ready', 3, /^Could not refresh/],
  [{ ...running, hasProblem: true }, 'location-off', 3, /^Location is switched off/],
  [running, 'paused', 3, /^Paused .* Your switch stays on/],
  [{ ...off, isKilled: true }, 'off', 0, /^Temporarily paused .* You can still turn it on/],
  [{ ...off, isKilled: true, needsUpdate: true }, 'needs-update', 0, /need a newer version/],
  [{ ...off, permission: 'foreground-only' }, 'permission', 0, /^Needs background location/],
  [{ ...off, permission: 'denied' }, 'permission', 0, /^Needs location permission/],
  [{ ...off, permission: 'unavailable' }, 'off', 0, /^Records on-site time/],
  [off, 'off', 0, /^Records on-site time/],
])('%j, state "%s", %i fences', (phone, state, count, line) => {
  expect(timerLine(phone, { state, count, missing: 0, limited: 0 })).toMatch(line);
});

beforeEach(() => {
  setClock('2025-04-10T08:00[Australia/Sydney]', 'America/New_York');
  setCachedTzid('Australia/Sydney');
  setCachedCountry('AU');
});

test.each([
  ['2025-04-09T14:05:00Z', 'today 12:05 am'],
  ['2025-04-09T13:55:00Z', 'yesterday 11:55 pm'],
  ['2025-04-08T13:55:00Z', 'Tue 8 Apr 11:55 pm'],
  ['soon', ''],
])('an arrival at %s was "%s" for the business', (at, words) => {
  expect(arrivalTime(at).replaceAll('\u202f', ' ')).toBe(words);
});

import { expect, test } from 'vitest';
import { setClock } from '../../tests/support/clock.ts';
import { isOnShift } from './clockEntry';

const at = (time: string) => `2025-01-06T${time}:00Z`;

test.each([
  ['clocked in 12 hours ago', { clock_in: at('12:30') }, true],
  ['forgot to clock out', { clock_in: at('12:29') }, false],
  ['clocked out', { clock_in: at('20:00'), clock_out: at('23:50') }, false],
  ['is on the way to the next job', { clock_out: at('23:50'), auto_clock_out: true }, true],
  ['was last seen at a job in the evening', { clock_out: at('20:29'), auto_clock_out: true }, false],
])('just after midnight, who %s: still on yesterday’s shift, %o, %s', (_who, times, isOn) => {
  setClock('2025-01-07T00:30[UTC]');
  expect(isOnShift({ clock_in: at('07:00'), auto_clock_out: false, ...times })).toBe(isOn);
});

import { Temporal } from 'temporal-polyfill';
import { expect, test } from 'vitest';
import { crewShiftHours } from './crewShiftHours';

// In UTC it is still the 9th.
const now = Temporal.ZonedDateTime.from('2025-04-10T09:00[Australia/Brisbane]');

test.each([
  [
    'two shifts add up',
    '2025-04-09',
    [
      ['07:00', '11:30'],
      ['12:00', '15:00'],
    ],
    7.5,
  ],
  ["an open shift runs until now on the business's today", '2025-04-10', [['06:30', null]], 2.5],
  ['one left open yesterday is not counted', '2025-04-09', [['06:30', null]], undefined],
  ['no minutes are still a shift', '2025-04-10', [['07:00', '07:00']], 0],
  [
    'times that make no sense',
    '2025-04-10',
    [
      ['08:00', '07:00'],
      [null, '07:00'],
      ['soon', null],
    ],
    undefined,
  ],
] as const)('%s', (_case, day, shifts, hours) => {
  const at = (time: string | null) => time && `${day}T${time}:00+10:00`;
  const entries = shifts.map(([from, to]) => ({ user_id: 'tom', clock_in: at(from), clock_out: at(to) }));
  expect(crewShiftHours(entries, day, now).get('tom')).toBe(hours);
});

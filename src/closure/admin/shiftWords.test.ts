/*
 * Checks the wording of a shift in its four forms, and the limits beyond which a shift is flagged
 * as odd.
 */
import { expect, test } from 'vitest';
import { setClock } from '../../../tests/support/clock.ts';
import type { DayClosureShiftRow } from '../day/shiftRows';
import { setCachedCountry, setCachedTzid } from '@/core/identity';
import { isOddShift, shiftText } from './shiftWords';

/**
 * The defaults describe a shift that is still running, so each case names only what differs.
 */
const aShift = (fields: Partial<DayClosureShiftRow>): DayClosureShiftRow => ({
  userId: 'rob',
  displayName: 'Rob',
  clockIn: '2025-01-06T07:00:00+10:00',
  clockOut: null,
  durationMin: null,
  earned: 0,
  hourlyRate: null,
  crewCost: null,
  margin: null,
  provisional: false,
  derived: false,
  ...fields,
});

test.each([
  [{}, 'Rob: In progress... (7:00 am)'],
  [{ clockOut: '2025-01-06T14:05+10:00', durationMin: 425 }, 'Rob: 7h 5m (7:00 am – 2:05 pm)'],
  [
    { clockOut: '2025-01-06T07:45+10:00', durationMin: 45, derived: true },
    'Rob: 45m (7:00 am – 7:45 am · from job times)',
  ],
  [
    { clockOut: '2025-01-06T10:00+10:00', durationMin: 180, provisional: true },
    'Rob: 3h 0m (7:00 am – 10:00 am · Auto · may extend)',
  ],
])('%o reads %s', (fields, text) => {
  // The second zone is two hours behind Brisbane, so “7:00 am” appears only if times are shown in
  // the business's own zone.
  setClock('2025-01-06T18:00[Australia/Brisbane]', 'Australia/Perth');
  setCachedTzid('Australia/Brisbane');
  setCachedCountry('AU');
  expect(shiftText(aShift(fields))).toBe(text);
});

test('shifts under three hours and over ten deserve a look', () => {
  // Exactly 180 and 600 minutes still pass, so the limits belong to the normal range. A running
  // shift has null and is never odd.
  const odd = [null, 179, 180, 600, 601].filter((durationMin) => isOddShift({ durationMin }));
  expect(odd).toEqual([179, 601]);
});

import { expect, test } from 'vitest';
import { formatHours, getDayCapacity, getMaxMinutesForDay } from './capacity';

test.each([
  [0, 0, 'Day off', '#999999'],
  [0, undefined, 'Wide open', '#16A34A'],
  [199, 400, 'Plenty of room', '#16A34A'],
  [200, 400, 'Solid day', '#F59E0B'],
  [300, 400, 'Running hot', '#F59E0B'],
  [380, 400, 'Nearly full', '#DC2626'],
  [400, 400, 'Maxed out', '#DC2626'],
  [401, 400, 'Overtime', '#DC2626'],
  [30, 0, 'Overtime', '#DC2626'],
])('%d booked minutes of %d: %s', (booked, most, phrase, color) => {
  expect(getDayCapacity(booked, most)).toEqual({
    bookedMinutes: booked,
    maxMinutes: most ?? 400,
    remainingMinutes: Math.max((most ?? 400) - booked, 0),
    phrase,
    color,
  });
});

test('a weekday works 400 minutes unless the business says otherwise', () => {
  expect([0, 1].map((weekday) => getMaxMinutesForDay({ 1: 0 }, weekday))).toEqual([400, 0]);
  expect(getMaxMinutesForDay(undefined, 1)).toBe(400);
});

test.each([
  [59, '59m'],
  [59.6, '1h'],
  [90, '1h 30m'],
  [0.4, '0m'],
  [-5, '0m'],
  [NaN, '0m'],
])('%d minutes are %s', (minutes, text) => {
  expect(formatHours(minutes)).toBe(text);
});

import { expect, test } from 'vitest';
import type { SlotFlag } from '@/scheduling/slotOption';
import { agreedTimeMismatch, nearestSlotByStart, slotStartTime, timeToMinutes } from './agreedTime';

test.each([
  [480, 495, false],
  [480, 496, true],
  [480, 464, true],
  [0, null, true],
  [null, 600, false],
])('agreed %s, slot at %s: broken is %s', (agreed, start, expected) => {
  expect(agreedTimeMismatch(agreed, start)).toBe(expected);
});

test('the nearest slot has a settled time, and is the first of two as near', () => {
  const at = (start_min: number | null, ...flags: SlotFlag[]) => ({ start_min, flags });
  const unsettled = [at(null), at(480, 'manual')];
  expect(nearestSlotByStart([...unsettled, at(400), at(490), at(470)], 480)).toEqual(at(490));
  expect(nearestSlotByStart(unsettled, 480)).toBeNull();
});

test('times as texts and as minutes', () => {
  const texts = ['9:05', '09:05:30', '00:00', '24:00', 'nine', null];
  expect(texts.map(timeToMinutes)).toEqual([545, 545, 0, null, null, null]);
  expect([450, 0, 1500, -1, NaN].map(slotStartTime)).toEqual(['07:30', '00:00', '01:00', null, null]);
});

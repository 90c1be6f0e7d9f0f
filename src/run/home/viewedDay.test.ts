/*
 * Checks which day is on view after a series of events, and which day a date or timestamp falls on
 * in the business's zone.
 */
import { expect, test } from 'vitest';
import { type DayEvent, readDay, viewedDayAfter } from './viewedDay';

/**
 * Monday is handed over as today at every event, so Tuesday can play the former today when the
 * zone changes.
 */
const [MON, TUE, FRI] = ['2026-03-02', '2026-03-03', '2026-03-06'];
const returned = { type: 'returned' } as const;

test.each<[string, DayEvent[], string]>([
  ['a chosen day outlasts another screen', [{ type: 'chosen', day: FRI }, returned], FRI],
  ['a booking’s day does not', [{ type: 'shown', day: FRI }, returned], MON],
  [
    'stepping back to today unpins',
    [{ type: 'chosen', day: TUE }, { type: 'chosen', day: MON }, { type: 'shown', day: FRI }, returned],
    MON,
  ],
  ['a booking leaves the pin', [{ type: 'chosen', day: TUE }, { type: 'shown', day: FRI }, returned], FRI],
  [
    'today follows the zone',
    [
      { type: 'shown', day: TUE },
      { type: 'todayChanged', formerToday: TUE },
    ],
    MON,
  ],
  [
    'another day does not',
    [
      { type: 'shown', day: FRI },
      { type: 'todayChanged', formerToday: TUE },
    ],
    FRI,
  ],
])('%s', (_case, events, day) => {
  // Only the day is compared at the end; a pin shows itself by what a later `returned` does.
  const viewed = events.reduce((was, event) => viewedDayAfter(was, event, MON), {
    day: MON,
    isPinned: false,
  });
  expect(viewed.day).toBe(day);
});

// Brisbane is ten hours ahead of UTC, so 15:00Z on the 2nd is 01:00 on the 3rd there.
test.each([
  ['2026-03-02', '2026-03-02'],
  ['2026-03-02T15:00:00Z', '2026-03-03'],
  ['2026-03-02T23:30:00', '2026-03-02'],
  ['2026-02-30', null],
  ['March 2', null],
])('%s is the day %s in Brisbane', (text, day) => {
  expect(readDay(text, 'Australia/Brisbane')).toBe(day);
});

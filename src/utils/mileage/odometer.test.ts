import { expect, test } from 'vitest';
import { yearOdometer } from './odometer';
import type { OdometerReading } from './records';

const reading = (id: string, reading_date: string, kind: string, more = {}): OdometerReading => ({
  id,
  reading_date,
  kind,
  vehicle_id: 'ute',
  reading: 40_210,
  user_id: 'owner',
  photo_path: null,
  created_by: null,
  archived: false,
  created_at: '2026-01-01T00:00:00Z',
  ...more,
});

const readings = [
  reading('f', '2026-06-30', 'year_end'),
  reading('e', '2026-03-08', 'year_end'),
  reading('d', '2026-03-07', 'year_end'),
  reading('a', '2025-07-01', 'year_start'),
  reading('c', '2025-07-02', 'year_start'),
  reading('b', '2025-07-01', 'year_start'),
  reading('x', '2025-07-01', 'year_start', { archived: true }),
  reading('v', '2026-03-08', 'year_end', { vehicle_id: 'van' }),
  reading('y', '2026-07-01', 'year_start'),
];

test.each([
  ['while the year runs, today’s reading ends it', '2026-03-08', 1, 'e'],
  ['one of an earlier day doesn’t', '2026-03-09', 1, undefined],
  ['that of its last day always does', '2026-03-08', 0, 'f'],
])('%s', (_rule, today, from, end) => {
  const [ute, van] = yearOdometer(readings.slice(from), 2025, 'AU', today);
  expect([ute?.start?.id, ute?.end?.id]).toEqual(['b', end]);
  expect(ute?.readings.map(({ id }) => id).join('')).toBe(from ? 'abcde' : 'abcdef');
  expect(van).toMatchObject({ vehicleId: 'van', start: null, readings: [{ id: 'v' }] });
});

test.each([
  ['year_start', 'start', '2025-07-01'],
  ['year_end', 'end', '2026-06-30'],
] as const)('a %s that was entered again replaces the mistyped one', (kind, side, day) => {
  const entered = (id: string, hour: number) =>
    reading(id, day, kind, { created_at: `2026-07-01T0${hour}:00:00Z` });
  // The backend returns a day's readings in the order of their ids, which are random.
  for (const [first, second] of ['ab', 'ba']) {
    const both = [entered(first!, 1), entered(second!, 2)].sort((a, b) => (a.id < b.id ? -1 : 1));
    expect(yearOdometer(both, 2025, 'AU', '2026-07-02')[0]?.[side]?.id).toBe(second);
  }
});

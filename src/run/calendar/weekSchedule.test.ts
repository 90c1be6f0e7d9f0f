import { expect, onTestFinished, test, vi } from 'vitest';
import { setCachedUserId } from '@/core/identity';
import { formatJobFromDB, type JobRow } from '@/jobs/job';
import { anchorFor, deriveWeekSchedule, type WeekProfile } from './weekSchedule';

const MONDAY = '2026-03-09';
const job = (id: string, fields: Partial<JobRow> = {}) =>
  formatJobFromDB({ id, scheduled_date: MONDAY, duration_minutes: 60, ...fields });

function timed(jobs: ReturnType<typeof job>[], start = '08:00', minutes = 400) {
  const profile: WeekProfile = { default_start_time: start, home_lat: null, home_lng: null, tzid: null };
  return deriveWeekSchedule({ [MONDAY]: jobs }, profile, { 1: minutes })[MONDAY]!;
}

test("each worker's run is timed by itself, in the order of the list, and a skipped visit takes no time", () => {
  const [dropped, skipped, omars, second] = timed([
    job('dropped', { sort_order: 9 }),
    job('skipped', { status: 'skipped' }),
    job('omars', { assigned_to: 'omar', helper_id: 'olive' }),
    job('second', { sort_order: 1 }),
  ]);
  const drive = dropped!.start_min! - 8 * 60;
  expect(omars!.start_min).toBe(dropped!.start_min);
  expect(second!.start_min).toBe(dropped!.end_min! + drive);
  expect([skipped!.id, skipped!.start_min, skipped!.diagnostics]).toEqual(['skipped', undefined, []]);
});

test('what is left of today has the times of the run: from its restart, or from now', () => {
  vi.useFakeTimers({ now: Date.parse(`${MONDAY}T12:00Z`), toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const jobs = [job('done', { status: 'completed' }), job('next'), job('omars', { assigned_to: 'omar' })];
  const profile: WeekProfile = {
    default_start_time: '08:00',
    home_lat: null,
    home_lng: null,
    tzid: 'Africa/Abidjan',
  };
  const hours = (restart: string | null) =>
    deriveWeekSchedule({ [MONDAY]: jobs }, profile, {}, { restart, team: new Map() })[MONDAY]!.map(
      ({ start_min }) => Math.floor(start_min! / 60),
    );
  setCachedUserId('omar');
  expect(hours(null)).toEqual([8, 12, 12]);
  expect(hours('11:00')).toEqual([8, 12, 11]);
});

test.each([
  ['ends as the day does', '08:00', 120, undefined],
  ['ends a minute later', '08:00', 119, 1],
  ['the day starts at an hour of one digit', '7:00', 120, 60],
  ['a start with seconds counts as 07:30', '08:00:00', 120, 30],
])('overtime of a job from 09:00 to 10:00: %s', (_case, start, minutes, late) => {
  const [row] = timed([job('late', { fixed_start_time: '09:00' })], start, minutes);
  expect(row!.diagnostics!.find(({ code }) => code === 'after_closing')?.minutes).toBe(late);
});

test('work that was done late has no warning any more', () => {
  const [row] = timed([job('done', { fixed_start_time: '09:00', status: 'completed' })], '08:00', 30);
  expect([row!.end_min, row!.diagnostics]).toEqual([600, []]);
});

test.each([
  ['15 days from the end', '2026-05-17', 84, undefined, false],
  ['14 days from the end', '2026-05-18', 84, undefined, true],
  ['14 days from the start', '2025-12-29', 84, undefined, true],
  ['within a wider margin', '2026-04-20', 84, 42, true],
  ['just outside it', '2026-04-19', 84, 42, false],
  ['a small window follows every day', '2026-03-10', 7, 6, true],
  ['no day', '2026-13-01', 84, undefined, false],
])('the window moves to a day: %s', (_case, day, radius, margin, moves) => {
  expect(anchorFor(day, MONDAY, radius, margin)).toBe(moves ? day : MONDAY);
});

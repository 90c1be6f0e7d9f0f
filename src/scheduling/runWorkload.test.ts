import { beforeEach, expect, test } from 'vitest';
import { aRun, home, kmNorth } from '../../tests/support/runs.ts';
import { rememberRoadTravel } from './roadTravel';
import { getHomeDayCapacity, getRunWorkload } from './runWorkload';

beforeEach(() => rememberRoadTravel([], { durations: [] }));

// The stops are 4 km apart, a drive of ten minutes.
test.each([
  ['no jobs', aRun(), home, [0, 0, 0]],
  ['there and back', aRun({}, {}), home, [60, 10 + 10 + 16, 0]],
  ['without a home', aRun({}, {}), null, [60, 12 + 10, 1]],
  ['a home that couldn’t be placed', aRun({}, {}), { lat: 0, lng: 0 }, [60, 12 + 10, 1]],
  ['an unknown address', aRun({}, { lat: null }), home, [60, 10 + 12 + 12, 2]],
  ['time kept free', aRun({}, { is_block: true }, {}), home, [90, 10 + 16 + 21, 0]],
  ['nothing but time kept free', aRun({ is_block: true }), home, [30, 0, 0]],
  ['by place in the run', aRun({ sort_order: 2 }, { sort_order: 1 }), home, [60, 16 + 10 + 10, 0]],
  ['a run for each worker', aRun({ assigned_to: 'kim' }, { assigned_to: 'lee' }), home, [60, 20 + 32, 0]],
  ['nobody’s work is the owner’s', aRun({ assigned_to: 'owner' }, {}), home, [60, 10 + 10 + 16, 0]],
  [
    'what isn’t done',
    [...aRun({ status: 'skipped' }, { status: 'washed_out' }), ...aRun({ archived: true })],
    home,
    [0, 0, 0],
  ],
  ['no sound length', aRun({ duration_minutes: 0 }, { duration_minutes: NaN }), home, [60, 36, 0]],
])('the work and drives of a day: %s', (_case, jobs, base, expected) => {
  const { workMinutes, travelMinutes, totalMinutes, estimatedLegs } = getRunWorkload(jobs, base, 'owner');
  expect([workMinutes, travelMinutes, estimatedLegs]).toEqual(expected);
  expect(totalMinutes).toBe(workMinutes + travelMinutes);
});

test('a drive that was measured by road counts as long as it is', () => {
  const job = aRun({});
  rememberRoadTravel([home, kmNorth(4)], {
    durations: [
      [0, 600],
      [630, 0],
    ],
  });
  expect(getRunWorkload(job, home, 'owner').travelMinutes).toBe(10 + 4 + (10.5 + 4));
});

test.each([
  ['everyone, who have a day each', undefined, 90 + 20 + 32 + 42, 3 * 100, 'Solid day'],
  ['a member, with what they help at', 'kim', 90 + 10 + 10 + 10 + 21, 100, 'Overtime'],
  ['nobody', null, 30 + 42, 100, 'Solid day'],
] as const)('how full a Thursday is for %s', (_who, filter, booked, max, phrase) => {
  const jobs = aRun({ assigned_to: 'kim' }, { assigned_to: 'lee', helper_id: 'kim' }, { helper_id: 'kim' });
  const day = getHomeDayCapacity('2025-04-10', jobs, { 4: 100 }, home, 'owner', filter);
  expect([day.bookedMinutes, day.maxMinutes, day.phrase]).toEqual([booked, max, phrase]);
});

test('one run that is too long is overtime, however much time the others have', () => {
  const jobs = aRun({ assigned_to: 'kim', duration_minutes: 500 }, { assigned_to: 'lee' });
  expect(getHomeDayCapacity('2025-04-10', jobs, {}, home, 'owner').phrase).toBe('Overtime');
});

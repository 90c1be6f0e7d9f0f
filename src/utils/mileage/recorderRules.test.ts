/*
 * Pins the limits of the recorder's rules, mostly with one case on a limit and another just past
 * it. The rules keep no state of their own: the handled events and the known sides go in as
 * arguments, so each case is complete in itself.
 */
import { expect, test } from 'vitest';
import { admitEvent, armedDayFor, recordedFlag, rememberSide, type HandledEvent } from './recorderRules';

// Both limits are still accepted: 9 / 10 = 0.9 gives no flag. A recorded 0 is compared like other
// distances, but null is not, and a road of 0 can't be divided by.
test.each([
  [9, 10, null],
  [8.99, 10, 'under'],
  [12, 10, null],
  [12.01, 10, 'over'],
  [0, 10, 'under'],
  [5, 0, null],
  [5, null, null],
  [null, 10, null],
])('%s recorded on a road of %s: %s', (recorded, lookedUp, flag) => {
  expect(recordedFlag(recorded, lookedUp)).toBe(flag);
});

const T = Date.parse('2025-04-10T08:00:00Z');
/**
 * The newest event is at T, so lateness is measured from T.
 */
const handled: HandledEvent[] = [
  { fence: 'resume', type: 'exit', at: T - 60_000 },
  { fence: 'job:a', type: 'enter', at: T },
];
const exit = (fence: string, ms: number) => ({ fence, type: 'exit' as const, atMs: T + ms });

test.each([
  ['5 s late: counts as of the newest', exit('job:b', -5000), { ok: true, atMs: T, act: true }],
  ['later than that', exit('job:b', -5001), { ok: false, why: 'stale' }],
  ['without a time', exit('job:b', NaN), { ok: false, why: 'stale' }],
  ['told again, however much later', exit('job:c', 900_000), { ok: false, why: 'duplicate' }],
  ['the first of a fence only tells the side', exit('job:d', 1), { ok: true, atMs: T + 1, act: false }],
])('a crossing: %s', (_case, event, admission) => {
  const sides = { 'job:a': 'inside', 'job:b': 'inside', 'job:c': 'outside' } as const;
  expect(admitEvent(handled, event, sides)).toEqual(admission);
});

test('a resumed drive is reported twice within 30 s', () => {
  const resumed: HandledEvent[] = [{ fence: 'resume', type: 'exit', at: T }];
  expect(admitEvent(resumed, exit('resume', 30_000))).toEqual({ ok: false, why: 'duplicate' });
  expect(admitEvent(resumed, exit('resume', 30_001))).toMatchObject({ ok: true, act: true });
  // With nothing handled, the newest instant is -Infinity: no event is stale, and each keeps its
  // own time.
  expect(admitEvent([], exit('resume', 0))).toEqual({ ok: true, atMs: T, act: true });
});

// Brisbane is 10 hours ahead of UTC all year, so its 10th begins at 14:00 UTC on the 9th.
test.each([
  ['2025-04-09T13:59:59Z', null],
  ['2025-04-09T14:00:00Z', { date: '2025-04-10', rolled: false }],
  ['2025-04-10T14:00:00Z', { date: '2025-04-11', rolled: true }],
  ['no time', null],
])('armed for the 10th in Brisbane, at %s', (instant, day) => {
  const arm = { date: '2025-04-10', tz: 'Australia/Brisbane' };
  expect(armedDayFor(arm, Date.parse(instant))).toEqual(day);
  expect(armedDayFor({ ...arm, tz: 'Nowhere' }, Date.parse(instant))).toBeNull();
});

test('of the fences around jobs, the phone remembers the 300 that it crossed last', () => {
  let sides = rememberSide({}, 'start', 'inside');
  for (let job = 0; job < 300; job += 1) sides = rememberSide(sides, `job:${job}`, 'outside');
  // Crossing job:0 again moves it to the end. That leaves job:1 as the oldest when job:300 exceeds
  // the limit. "start" isn't counted, hence 301 keys.
  sides = rememberSide(sides, 'job:0', 'inside');
  sides = rememberSide(sides, 'job:300', 'inside');
  expect(Object.keys(sides)).toHaveLength(301);
  expect(sides).toMatchObject({ start: 'inside', 'job:0': 'inside' });
  expect(sides).not.toHaveProperty('job:1');
});

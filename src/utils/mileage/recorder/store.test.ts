import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { storage } from '@/platform/storage';
import { setClock } from '../../../../tests/support/clock';
import type { ClosedLeg } from '../openTrip';
import {
  LEGS_CORRUPT_KEY,
  LEGS_KEY,
  LEGS_MISSING_KEY,
  OLD_OPEN_TRIP_KEY,
  RECORDER_STATE_CORRUPT_KEY,
  RECORDER_STATE_KEY,
  STOPS_CORRUPT_KEY,
  STOPS_KEY,
} from '../recorderKeys';
import { errorDetail } from './diagnostics';
import { commit, loadState } from './store';

const START = Date.parse('2025-04-10T08:00:00Z');
const at = (minutes: number) => START + minutes * 60_000;
const stopOf = (minutes: number) => ({ lat: 1, lng: 2, startedAt: at(minutes), endedAt: at(minutes + 10) });
const legOf = (fields: Partial<ClosedLeg> = {}): ClosedLeg => ({
  date: '2025-04-10',
  fromRef: 'start',
  toRef: 'a',
  startedAt: at(0),
  endedAt: at(30),
  points: [0, 0.01].map((lat) => ({ lat, lng: 0, timestamp: START })),
  ...fields,
});

const stored = async (key: string): Promise<unknown> => JSON.parse((await storage.get(key)) ?? 'null');

/** Stores the legs and stops of one step. */
const bring = async (closed: ClosedLeg[], stops = [stopOf(5)], stopsDropped = 0) =>
  commit((await loadState()).state, {}, { closed, stops, stopsDropped, stopsDate: '2025-04-10' });

beforeEach(async () => {
  vi.restoreAllMocks();
  setClock('2025-04-10T12:00[UTC]');
  await storage.remove(...(await storage.keys()));
});

test('stores each drive once, with the stops that were made on it', async () => {
  const isElsewhere = { fromRef: 'a', toRef: 'a' };
  await bring([legOf(), legOf(isElsewhere), legOf({ toRef: 'b', points: [] })], [stopOf(5), stopOf(25)]);
  await bring([legOf()]);
  expect(await stored(LEGS_KEY)).toEqual([
    {
      date: '2025-04-10',
      fromRef: 'start',
      toRef: 'a',
      metres: 1112,
      ends: [
        { lat: 0, lng: 0 },
        { lat: 0.01, lng: 0 },
      ],
      startedAt: '2025-04-10T08:00:00.000Z',
      endedAt: '2025-04-10T08:30:00.000Z',
      stops: 1,
    },
  ]);
  expect(await stored(STOPS_KEY)).toHaveLength(2);
});

test('writes nothing when the state has changed meanwhile', async () => {
  const { state } = await loadState();
  await bring([]);
  expect(await commit(state, { sides: { start: 'inside' } })).toBe(false);
  expect(await stored(RECORDER_STATE_KEY)).toMatchObject({ seq: 1, sides: {} });
});

const unreadable = (lost: string) => {
  const { get } = storage;
  vi.spyOn(storage, 'get').mockImplementation(async (key) => {
    if (key === lost) throw new Error('unreadable');
    return get(key);
  });
};

test('says so when stops or drives may be missing', async () => {
  await bring([legOf()], [], 1);
  expect(await stored(LEGS_KEY)).toMatchObject([{ evidence: 'incomplete' }]);
  await storage.remove(LEGS_KEY);
  unreadable(STOPS_KEY);
  await bring([legOf()]);
  vi.restoreAllMocks();
  expect(await stored(LEGS_KEY)).toMatchObject([{ evidence: 'incomplete' }]);
  unreadable(LEGS_KEY);
  await bring([legOf({ date: '2025-04-09' })]);
  expect(await stored(LEGS_MISSING_KEY)).toEqual(['2025-04-09']);
});

test('sets aside what can’t be understood, and goes on without it', async () => {
  const oldState = '{"v":1,"seq":9}';
  await storage.set(RECORDER_STATE_KEY, oldState);
  await storage.set(LEGS_KEY, '[{"da');
  await storage.set(STOPS_KEY, '{}');
  await bring([legOf()]);
  expect(await storage.get(RECORDER_STATE_CORRUPT_KEY)).toBe(oldState);
  expect(await storage.get(LEGS_CORRUPT_KEY)).toBe('[{"da');
  expect(await storage.get(STOPS_CORRUPT_KEY)).toBe('{}');
  expect(await stored(RECORDER_STATE_KEY)).toMatchObject({ v: 2, seq: 1 });
  expect(await stored(LEGS_KEY)).toHaveLength(1);
  expect(await stored(STOPS_KEY)).toHaveLength(1);
  const missing = await stored(LEGS_MISSING_KEY);
  expect(missing).toHaveLength(15);
  expect(missing).toContain('2025-03-27');
});

test('a state with broken parts keeps the others', async () => {
  const handled = [{ fence: 'start', type: 'exit', at: 5 }];
  const sides = { start: 'inside', 'job:a': 'above' };
  await storage.set(
    RECORDER_STATE_KEY,
    JSON.stringify({ v: 2, seq: 4, open: { date: 5 }, handled, sides, ignored: [null] }),
  );
  expect((await loadState()).state).toEqual({
    v: 2,
    seq: 4,
    open: null,
    handled,
    sides: { start: 'inside' },
    ignored: [],
  });
});

test('goes on with the open drive of an older build', async () => {
  const trip = { date: '2025-04-10', startedAt: START, points: [] };
  await storage.set(OLD_OPEN_TRIP_KEY, JSON.stringify(trip));
  expect((await loadState()).state).toMatchObject({ seq: 0, open: trip });
  await bring([]);
  expect(await storage.get(OLD_OPEN_TRIP_KEY)).toBeNull();
  expect((await loadState()).state).toMatchObject({ seq: 1, open: trip });
});

test('what went wrong is noted without places', () => {
  expect(errorDetail(new TypeError('no road at -27.46977, 153.02 after 12.34 s'))).toBe(
    'TypeError: no road at #, 153.02 after 12.34 s',
  );
  expect(errorDetail('x'.repeat(300))).toHaveLength(200);
});

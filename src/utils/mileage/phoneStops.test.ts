/*
 * Checks how the phone's stops, its touched days and the gaps in its recorded legs are stored,
 * filtered and removed. The first import puts an in-memory IndexedDB in place before the other
 * modules load. Tests write raw text straight under the storage keys, then go through the exported
 * functions, so that damaged and outdated data can be tried too. `readStops` queues its clean-up
 * without waiting for it, so a test must await `settled` before it looks at what the clean-up
 * wrote.
 */
import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { clearAllAuthCaches, setCachedCountry, setCachedRole, setCachedUserId } from '@/core/identity';
import { storage } from '@/platform/storage';
import { setClock } from '../../../tests/support/clock';
import { addMissingDays, daysFrom, readLegEvidenceGaps } from './legEvidence';
import { mergeStops, pruneStops, readStops, setStopPurpose, StopsUnreadableError } from './phoneStops';
import {
  claimRecorderData,
  LEGS_KEY,
  LEGS_MISSING_KEY,
  STOPS_CORRUPT_KEY,
  STOPS_KEY,
  TOUCHED_DAYS_KEY,
  withRecorderLock,
} from './recorderKeys';
import { markDayTouched, readTouchedDays, readTouchedFences } from './touchedDays';
import type { PhoneStop } from './tripStops';

/**
 * Role and country are the same for everyone, so two sign-ins differ only in the user.
 */
const signIn = (user: string) => {
  clearAllAuthCaches();
  setCachedUserId(user);
  setCachedRole('admin');
  setCachedCountry('US');
};

beforeEach(async () => {
  vi.restoreAllMocks();
  setClock('2025-03-15T20:00[America/Chicago]'); // the 16th in UTC
  await storage.remove(...(await storage.keys()));
  signIn('ann');
  // The claim must follow the sign-in: it ties the recorder's data to ann, and a later
  // `signIn('bea')` alone doesn't change that.
  await claimRecorderData();
});

const stopOf = (date: string, time = '15:00', fields: Partial<PhoneStop> = {}): PhoneStop => ({
  date,
  lat: 41,
  lng: -93,
  startedAt: `${date}T${time}:00.000Z`,
  endedAt: `${date}T23:00:00.000Z`,
  ...fields,
});
/**
 * Takes unknown values so that entries which are no stops can be stored as well.
 */
const store = (...stops: unknown[]) => storage.set(STOPS_KEY, JSON.stringify(stops));
const stored = async (key: string): Promise<unknown> => JSON.parse((await storage.get(key)) ?? 'null');
/** Resolves once all that was queued in the recorder's lock is done. */
const settled = () => withRecorderLock(async () => {});

test('the same stop again keeps what was said about it', () => {
  // A stop is known by its day and start. `fresh` has the same start as `said` and is left out,
  // while `next` begins a millisecond later and counts as another stop.
  const said = stopOf('2025-03-15', '15:00', { purpose: 'trip' });
  const fresh = {
    lat: 41,
    lng: -93,
    startedAt: Date.parse(said.startedAt),
    endedAt: Date.parse(said.endedAt),
  };
  const next = { ...fresh, startedAt: fresh.startedAt + 1 };
  // One stop has no duration and the other no valid latitude, so neither may be added.
  const broken = [
    { ...fresh, startedAt: fresh.endedAt },
    { ...next, lat: NaN },
  ];
  const merged = mergeStops([stopOf('2025-02-28'), said], said.date, [fresh, next, ...broken], '2025-03-01');
  expect(merged).toEqual([said, { ...stopOf(said.date), startedAt: '2025-03-15T15:00:00.001Z' }]);
});

test('stops are read for 14 days, oldest first, and then removed', async () => {
  // On the 15th the cutoff is 2025-03-01, and that day itself is still kept. Counting from the UTC
  // date would lose `oldest`.
  const [late, early, oldest] = [stopOf('2025-03-15'), stopOf('2025-03-15', '14:00'), stopOf('2025-03-01')];
  await store(late, stopOf('2025-02-28'), early, { date: '2025-03-15' }, oldest);
  expect(await readStops()).toEqual([oldest, early, late]);
  await settled();
  // The clean-up filters without sorting, so the stored list keeps its own order; only the
  // returned one is sorted.
  expect(await stored(STOPS_KEY)).toEqual([late, early, oldest]);
});

test('a store that is no list says so once, and is set aside', async () => {
  await storage.set(STOPS_KEY, '{');
  // This has to come before `readStops`, whose queued clean-up replaces the text with an empty
  // list. After that the error would be that the stop is gone.
  await expect(setStopPurpose(stopOf('2025-03-15'), 'trip')).rejects.toThrow(StopsUnreadableError);
  await expect(readStops()).rejects.toThrow('mileage_stops_unreadable');
  await settled();
  expect(await storage.get(STOPS_CORRUPT_KEY)).toBe('{');
  expect(await readStops()).toEqual([]);
});

test('says what a stop was for, unless it is gone or another’s', async () => {
  const [stop, other] = [stopOf('2025-03-15'), stopOf('2025-03-14')];
  await store(other, stop);
  await setStopPurpose(stop, 'supplies', { label: 'Tool Shed' });
  const said = { ...stop, purpose: 'supplies', label: 'Tool Shed', jobId: null };
  expect(await readStops()).toMatchObject([other, said]);
  await expect(setStopPurpose(stopOf('2025-03-13'), 'trip')).rejects.toThrow('mileage_stop_gone');

  // Bea hasn't claimed the data. Reading gives her nothing and changing throws, but ann's stops
  // stay stored, as her return shows.
  signIn('bea');
  expect(await readStops()).toEqual([]);
  await expect(setStopPurpose(stop, 'trip')).rejects.toThrow('mileage_stop_owner');
  signIn('ann');
  expect(await readStops()).toMatchObject([other, said]);
});

test('remembers on which days the phone was at which job', async () => {
  // One entry is too old and one is no text; both are skipped. Marking the same day and job twice
  // below must leave a single entry.
  await storage.set(TOUCHED_DAYS_KEY, '["2025-02-28@old","2025-03-01@a",7]');
  await markDayTouched('2025-03-15', 'b');
  await markDayTouched('2025-03-15', 'b');
  expect(await readTouchedFences()).toEqual([
    { date: '2025-03-01', jobId: 'a' },
    { date: '2025-03-15', jobId: 'b' },
  ]);
  signIn('bea');
  await markDayTouched('2025-03-15', 'c');
  expect(await readTouchedDays()).toEqual(new Set());
  // Five days later the cutoff is 2025-03-06, which removes job a although bea is signed in. Her
  // own mark for job c was never stored.
  await pruneStops(Date.parse('2025-03-20T12:00:00Z'));
  expect(await stored(TOUCHED_DAYS_KEY)).toEqual(['2025-03-15@b']);
});

// Recordings that can't be read leave no way to tell which days are affected, so all count as
// missing.
test.each([
  ['nothing recorded yet', null, null, { all: false, days: [] }],
  ['some days lost', '[]', '["2025-03-14","soon",3]', { all: false, days: ['2025-03-14'] }],
  ['recordings that are no list', '{}', null, { all: true, days: [] }],
  ['recordings that are cut off', '[{"da', null, { all: true, days: [] }],
])('which recordings are missing: %s', async (_case, legs, missing, { all, days }) => {
  if (legs) await storage.set(LEGS_KEY, legs);
  if (missing) await storage.set(LEGS_MISSING_KEY, missing);
  expect(await readLegEvidenceGaps()).toEqual({ all, days: new Set(days) });
});

test('days in a row', () => {
  expect(daysFrom('2025-02-27', '2025-03-02')).toEqual([
    '2025-02-27',
    '2025-02-28',
    '2025-03-01',
    '2025-03-02',
  ]);
  expect(daysFrom('2025-03-02', '2025-03-01')).toEqual([]);
  expect(daysFrom('soon', '2025-03-01')).toEqual([]);
  // A far-off end is capped at 400 days.
  expect(daysFrom('2020-01-01', '9999-01-01')).toHaveLength(400);
  expect(addMissingDays(['2025-03-02', '2025-02-01'], ['2025-03-01', '2025-03-02'], '2025-03-01')).toEqual([
    '2025-03-01',
    '2025-03-02',
  ]);
});

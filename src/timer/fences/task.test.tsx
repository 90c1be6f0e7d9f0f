import { movePhoneTo } from '../../../tests/support/browserPlace';
import { beforeEach, expect, test, vi } from 'vitest';
import { setClock } from '../../../tests/support/clock';
import { aJob } from '../../../tests/support/records';
import { setCachedBusinessId, setCachedUserId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { mergeServerJobs } from '@/core/offline/caches';
import { fences } from '@/platform/fences';
import { restarts } from '@/platform/restarts';
import { storage } from '@/platform/storage';
import { ENABLED_KEY, EXIT_PROOF_CACHE_KEY, readEventQueue } from '../eventQueue';
import * as notices from '../jobEndingNotice';
import * as pass from '../sync/backgroundPass';
import { FENCE_TASK, stopGeofencing, syncGeofences } from './registration';
import { registerAutoTimerTask } from './task';

const JOB = { jobId: 'job', lat: 10, lng: 20 };
const FAR = { jobId: 'far', lat: 11, lng: 20 };

const followed = vi.spyOn(pass, 'runBackgroundPassWithin').mockResolvedValue();
const arrived = vi.spyOn(notices, 'onJobArrival');
const left = vi.spyOn(notices, 'onJobDeparture');
const maybeLeft = vi.spyOn(notices, 'onJobExitUnproven');
const logged = vi.spyOn(logger, 'logEvent').mockReturnValue();
const checks = () => logged.mock.calls.filter(([name]) => name.startsWith('autotimer_exit_proof'));

registerAutoTimerTask();

beforeEach(async () => {
  await stopGeofencing();
  await storage.remove(...(await storage.keys()));
  await storage.set(ENABLED_KEY, '1');
  vi.clearAllMocks();
  setCachedUserId('kit');
  setCachedBusinessId('joy');
  movePhoneTo(0, 0);
});

/** Waits until `count` events are queued, and returns them. */
const queued = (count: number) =>
  vi.waitFor(async () => {
    const events = await readEventQueue();
    expect(events).toHaveLength(count);
    const provenText = (at: string, leftAt = at) =>
      `, proven ${Math.round((Date.parse(at) - Date.parse(leftAt)) / 60_000)} min before`;
    return events
      .map(({ type, jobId, proven, at, leftAt }) => `${type} ${jobId}${proven ? provenText(at, leftAt) : ''}`)
      .join('; ');
  });

test('departures from jobs that were never reached cost no more than their place in the queue', async () => {
  const targets = Array.from({ length: 100 }, (_, i) => ({ jobId: `job ${i}`, lat: 10 + i, lng: 20 }));
  expect(await syncGeofences(targets)).toBe(true);
  expect(await queued(100)).toMatch(/^exit job 0; exit job 1;/);
  await vi.waitFor(() => expect(maybeLeft).toHaveBeenCalledTimes(100));
  expect([followed, left, arrived].map((call) => call.mock.calls.length)).toEqual([0, 0, 0]);
  expect(checks()).toEqual([]);
});

test.each([
  ['may act', '1', 'exit job, proven 2 min before', left],
  ['is only tried out', '0', 'exit job', maybeLeft],
])('a proof of departure that %s', async (_how, isOn, exit, notice) => {
  await storage.set(EXIT_PROOF_CACHE_KEY, isOn);
  await syncGeofences([JOB]);
  await queued(1);
  movePhoneTo(JOB.lat, JOB.lng);
  await queued(2);
  await vi.waitFor(() => expect(followed).toHaveBeenCalledTimes(1));
  expect(arrived).toHaveBeenCalledWith('job', expect.any(String), 'kit', 'joy');

  notice.mockClear();
  movePhoneTo(JOB.lat + 0.01, JOB.lng);
  await vi.waitFor(() => expect(followed).toHaveBeenCalledTimes(2));
  expect(await queued(3)).toBe(`exit job; enter job; ${exit}`);
  expect(notice).toHaveBeenCalledExactlyOnceWith('job');

  // The worker is back at once: the proof was wrong.
  movePhoneTo(JOB.lat, JOB.lng);
  await vi.waitFor(() => expect(followed).toHaveBeenCalledTimes(3));
  const acted = isOn === '1';
  expect(checks()).toEqual([
    ['autotimer_exit_proof', expect.objectContaining({ how: 'clear', acted })],
    ['autotimer_exit_proof_wrong', { how: 'clear', acted, secs: expect.closeTo(0, -2) }],
  ]);
});

test('whoever is there when the fence is set has not arrived', async () => {
  const arrivals = async () =>
    (await readEventQueue()).flatMap(({ type, wasThere }) => (type === 'enter' ? [wasThere] : []));
  movePhoneTo(JOB.lat, JOB.lng);
  await syncGeofences([JOB]);
  await queued(1);
  movePhoneTo(0, 0);
  await queued(2);
  movePhoneTo(JOB.lat, JOB.lng);
  await queued(3);
  // After lunch, the app is opened on site before the phone has noticed the arrival.
  movePhoneTo(0, 0);
  await queued(4);
  await stopGeofencing();
  movePhoneTo(JOB.lat, JOB.lng);
  await syncGeofences([JOB]);
  await queued(5);
  // The app is opened once more.
  await syncGeofences([JOB]);
  await queued(6);
  // The phone misses the departure, but not the next arrival.
  await stopGeofencing();
  movePhoneTo(FAR.lat, FAR.lng);
  await syncGeofences([FAR]);
  await queued(7);
  await stopGeofencing();
  movePhoneTo(JOB.lat, JOB.lng);
  await syncGeofences([JOB]);
  await queued(8);
  expect(await arrivals()).toEqual([true, false, false, true, true, false]);
});

test.each<[string, { isNew?: boolean; onFor?: number; minutes: number }, boolean]>([
  ['the phone was charged again elsewhere', { onFor: 1, minutes: 30 }, true],
  ['the phone was on again at the job for a while', { onFor: 31, minutes: 600 }, false],
  ['new fences tell where the phone is, hours later', { isNew: true, minutes: 136 }, true],
  ['new fences were set as the worker left', { isNew: true, minutes: 134 }, false],
  ['the same fences have watched all the time', { minutes: 600 }, false],
])('a departure may be long ago if %s: %j, %s', async (_when, { isNew, onFor = 70, minutes }, isMissed) => {
  const uptime = vi.spyOn(restarts, 'uptimeMs').mockResolvedValue(60 * 60_000);
  setClock('2025-01-06T07:00[UTC]');
  await mergeServerJobs([aJob({ id: JOB.jobId, duration_minutes: 45 })]);
  await syncGeofences([JOB]);
  await queued(1);
  movePhoneTo(JOB.lat, JOB.lng);
  await queued(2);

  uptime.mockResolvedValue(onFor * 60_000);
  vi.setSystemTime(Date.now() + minutes * 60_000);
  if (isNew) await stopGeofencing();
  movePhoneTo(0, 0);
  if (isNew) await syncGeofences([JOB]);
  await queued(3);
  expect((await readEventQueue()).at(-1)).toMatchObject({ type: 'exit', isMissed });
  uptime.mockRestore();
});

test.each([
  ['is at a neighbour since a while', 40, 8, 0, true],
  ['was at a neighbour for a while', 40, 8, 20, true],
  ['has just come to a neighbour', 40, 2, 0, false],
  ['had a look at a neighbour', 40, 2, 20, false],
  ['came into both fences together', 1, 60, 0, false],
])('new fences tell of a departure when the worker %s', async (_when, before, stay, after, isMissed) => {
  const next = { ...JOB, jobId: 'next', lat: JOB.lat + 0.002 };
  const wait = (minutes: number) => vi.setSystemTime(Date.now() + minutes * 60_000);
  setClock('2025-01-06T07:00[UTC]');
  movePhoneTo(JOB.lat, JOB.lng);
  await syncGeofences([JOB]);
  await queued(1);
  await stopGeofencing();
  wait(before);
  movePhoneTo(next.lat, next.lng);
  await syncGeofences([next]);
  await queued(2);
  wait(stay);
  if (after) movePhoneTo(0, 0);
  await queued(after ? 3 : 2);
  wait(after);

  await syncGeofences([next, JOB]);
  await queued(after ? 5 : 4);
  expect((await readEventQueue()).at(-1)).toMatchObject({ type: 'exit', jobId: 'job', isMissed });
});

test('a crossing counts only for the newest fences, and while the timer is on', async () => {
  await syncGeofences([JOB]);
  await queued(1);
  const [old] = JSON.parse(localStorage.getItem('phone.fences')!)[FENCE_TASK];
  await syncGeofences([FAR]);
  await queued(2);
  await fences!.watch(FENCE_TASK, [old, { ...old, id: 'job' }, { ...old, id: `${old.id}:more` }]);
  movePhoneTo(JOB.lat, JOB.lng);

  await syncGeofences([FAR]);
  expect(await queued(3)).toBe('exit job; exit far; exit far');
  await storage.set(ENABLED_KEY, '0');
  movePhoneTo(FAR.lat, FAR.lng);
  await new Promise((resolve) => setTimeout(resolve, 50));
  await queued(3);
});

test('without jobs there are no fences, and a phone that is signed out sets none', async () => {
  await syncGeofences([JOB]);
  expect(await syncGeofences([])).toBe(true);
  expect(await fences!.watched(FENCE_TASK)).toEqual([]);
  setCachedUserId(null);
  expect(await syncGeofences([JOB])).toBe(false);
});

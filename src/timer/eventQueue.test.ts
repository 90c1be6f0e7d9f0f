import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { storage } from '@/platform/storage';
import { setClock } from '../../tests/support/clock';
import type { GeofenceEvent } from './eventQueue';

const KEY = 'AUTOTIMER_EVENT_QUEUE';
const at = (time: string) => `2025-01-06T${time}.000Z`;

/** The app as it starts: it remembers nothing but what the phone has stored. */
const startApp = async () => {
  vi.resetModules();
  const { storage: itsStorage } = await import('@/platform/storage');
  return { ...(await import('./eventQueue')), ...(await import('./jobTimeChanges')), storage: itsStorage };
};
let app: Awaited<ReturnType<typeof startApp>>;

beforeEach(async () => {
  vi.restoreAllMocks();
  setClock('2025-01-06T12:00[UTC]');
  await storage.remove(...(await storage.keys()));
  app = await startApp();
});

const event = (fields: Partial<GeofenceEvent> = {}): GeofenceEvent => ({
  jobId: 'a',
  type: 'enter',
  at: at('11:00:00'),
  workerId: 'sam',
  businessId: 'sam',
  ...fields,
});
const exit = event({ type: 'exit', at: at('11:30:00'), eventId: 'exit' });
const store = (...events: unknown[]) => storage.set(KEY, JSON.stringify(events));
const saved = () => vi.fn(async (_logs: unknown[]) => {});

test.each([
  ['from before', '11:59:00', '12:00:00'],
  ['by a clock that was a little fast', '12:04:00', '12:04:00'],
  ['by a clock that was wrong', '13:00:00', '12:00:00'],
])('after an event that was stamped %s', async (_case, last, stamped) => {
  await store(event({ at: at(last) }));
  const heard = vi.fn();
  app.subscribeJobTimes(heard);
  const eventId = await app.appendGeofenceEvent(event(), { stampOnStore: true });
  expect((await app.readEventQueue())[1]).toEqual(event({ eventId: eventId!, at: at(stamped) }));
  expect(heard).toHaveBeenCalledOnce();
});

test.each(['{"jobId":"a"}', '[{"jobId":'])('a queue that reads %s is begun anew', async (broken) => {
  await storage.set(KEY, broken);
  expect(await app.hasQueuedEnter('a', 'sam', at('12:00:00'))).toBe(true);
  expect(await app.drainAndReconcile('sam', saved())).toEqual({ logs: [], discarded: 0 });
  await storage.set(KEY, broken);
  expect(await app.appendGeofenceEvent(event())).toBeTruthy();
  expect(await app.readEventQueue()).toHaveLength(1);
});

test('a store that fails for the moment costs no event but the new one', async () => {
  await store(event(), 'no event');
  const heard = vi.fn();
  app.subscribeJobTimes(heard);
  vi.spyOn(app.storage, 'get')
    .mockRejectedValueOnce(new Error('busy'))
    .mockRejectedValueOnce(new Error('busy'));
  expect(await app.appendGeofenceEvent(event({ jobId: 'b' }))).toBeNull();
  await expect(app.drainAndReconcile('sam', saved())).rejects.toThrow('busy');
  expect(heard).not.toHaveBeenCalled();
  expect(await app.readEventQueue()).toEqual([event()]);
});

test('the oldest of more than 2,000 events go', async () => {
  await store(...Array.from({ length: 2000 }, (_, index) => event({ jobId: String(index) })));
  await app.appendGeofenceEvent(event({ jobId: 'new' }));
  const queue = await app.readEventQueue();
  expect([queue.length, queue[0]?.jobId, queue.at(-1)?.jobId]).toEqual([2000, '1', 'new']);
});

test('a visit is saved again until the phone has noted that it was', async () => {
  await store(event(), exit);
  const visit = [expect.objectContaining({ jobId: 'a', departedAt: exit.at })];

  await expect(app.drainAndReconcile('sam', () => Promise.reject(new Error('offline')))).rejects.toThrow();
  // The app is killed while the visit is on its way, which frees its locks.
  const kill = await new Promise<(reason: Error) => void>((isOnItsWay) => {
    app.drainAndReconcile('sam', () => new Promise((_, reject) => isOnItsWay(reject))).catch(() => {});
  });
  app = await startApp();
  kill(new Error('killed'));
  // The visit has arrived, but the phone can't store that.
  vi.spyOn(app.storage, 'set').mockRejectedValueOnce(new Error('full'));
  const save = saved();
  await expect(app.drainAndReconcile('sam', save)).rejects.toThrow('full');
  expect(await app.drainAndReconcile('sam', save)).toEqual({ logs: visit, discarded: 0 });

  expect(save.mock.calls).toEqual([[visit], [visit]]);
  expect(await app.drainAndReconcile('sam', save)).toEqual({ logs: [], discarded: 0 });
});

test('what happens while visits are being saved is not lost', async () => {
  const recentExit = event({ type: 'exit', at: at('11:59:00'), eventId: 'exit' });
  await store(event(), recentExit, event({ jobId: 'b', at: at('11:59:30') }));
  const late = event({ jobId: 'c', at: at('12:00:00'), eventId: 'late' });

  await app.drainAndReconcile('sam', async () => {
    await app.markExitProven('exit', at('11:56:00'));
    await app.purgeGeofenceEvents('b', 'sam', Date.parse(at('11:59:30')), Date.parse(at('11:59:30')));
    await app.appendGeofenceEvent(late);
  });

  expect(await app.readEventQueue()).toEqual([
    event(),
    { ...recentExit, proven: true, leftAt: at('11:56:00') },
    late,
  ]);
});

test("a drain leaves others' events alone, and drops those of a wrong clock", async () => {
  const others = [event({ workerId: 'tom' }), event({ businessId: 'lee', at: at('11:10:00') })];
  const everybodys = event({ workerId: undefined, businessId: undefined, at: at('11:20:00') });
  await store(everybodys, event({ jobId: 'ghost', at: at('14:00:00') }), ...others);

  const { logs } = await app.drainAndReconcile('sam', saved(), 'sam');

  expect(logs).toEqual([
    { jobId: 'a', workerId: 'sam', arrivedAt: everybodys.at, departedAt: null, source: 'auto' },
  ]);
  expect(await app.readEventQueue()).toEqual([...others, everybodys]);
});

test('a stay is forgotten within its times, both included', async () => {
  await store(event(), exit, event({ jobId: 'b' }), event({ workerId: 'tom' }));
  const heard = vi.fn();
  app.subscribeJobTimes(heard);
  const [from, to] = [Date.parse(at('11:00:00')), Date.parse(exit.at)];
  await app.purgeGeofenceEvents('a', 'sam', to, from);
  await app.purgeGeofenceEvents('a', '', from, to);
  expect([(await app.readEventQueue()).length, heard.mock.calls.length]).toEqual([4, 0]);
  await app.purgeGeofenceEvents('a', 'sam', from, to);
  expect(await app.readEventQueue()).toEqual([event({ jobId: 'b' }), event({ workerId: 'tom' })]);
  expect(heard).toHaveBeenCalledOnce();
});

test.each([
  ['waits', {}, true],
  ['came later', { at: at('11:30:01') }, false],
  ['was moved, but came before', { at: at('11:40:00'), enteredAt: at('11:20:00') }, true],
  ['is of another job', { jobId: 'b' }, false],
  ["is another worker's", { workerId: 'tom' }, false],
  ['is a departure', { type: 'exit' }, false],
] as const)('an arrival that %s', async (_case, fields, isFound) => {
  await store(event(fields));
  expect(await app.hasQueuedEnter('a', 'sam', exit.at)).toBe(isFound);
});

test('the timer acts by itself only while it is on and not paused', async () => {
  const allowed = [await app.automationAllowed()];
  for (const [key, value] of [
    [app.ENABLED_KEY, '1'],
    [app.KILL_CACHE_KEY, '0'],
    [app.KILL_CACHE_KEY, '1'],
  ] as const) {
    await storage.set(key, value);
    allowed.push(await app.automationAllowed());
  }
  expect(allowed).toEqual([false, true, true, false]);
});

test('the last arrival is told to its own worker', async () => {
  await app.recordArrivalSeen('sam', at('11:00:00'));
  expect(await app.readArrivalSeen('sam')).toBe(at('11:00:00'));
  expect(await app.readArrivalSeen('tom')).toBeNull();
});

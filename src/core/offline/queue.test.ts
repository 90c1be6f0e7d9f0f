import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { setCachedBusinessId, setCachedUserId } from '@/core/identity';
import { storage } from '@/platform/storage';
import {
  getPendingJobDeleteIds,
  getQueue,
  getQueuedNoteBookingIds,
  getQueueStats,
  withOfflineDataLock,
  type MoveGuard,
  type QueuedAction,
  requeueErroredActions,
  saveQueue,
} from './queue';
import type { ReanchorIntent } from './steps';
import {
  clockInOffline,
  createClientOffline,
  createJobOffline,
  deleteJobOffline,
  queueSeasonalCompletion,
  updateClientOffline,
  updateJobOffline,
} from './writers';

/**
 * Must match the keys in `queue.ts`, which doesn't export them. With other keys, the reset would
 * leave the old queue in place, and the broken text would be written where nobody reads it.
 */
const KEY = 'tavrel_pending_actions';
const BACKUP_KEY = 'tavrel_pending_actions_backup';

/**
 * New changes get these cached ids, and `joinQueue` merges only within the same member and
 * business. So the defaults must agree with those of `change`.
 */
const as = (userId: string, businessId = 'the business') => {
  setCachedUserId(userId);
  setCachedBusinessId(businessId);
};
/**
 * Writes the list as it is, past `joinQueue`, so that a test can begin with refused or half-sent
 * changes. The lock is what `saveQueue` asks of its callers.
 */
const store = (actions: Partial<QueuedAction>[]) =>
  withOfflineDataLock(() => saveQueue(actions as QueuedAction[]));

/**
 * By default a change that an edit by Olive on `v1` can join: waiting, never sent, never refused.
 * Tests override the one field that matters to them.
 */
const change = (fields: Partial<QueuedAction> = {}): QueuedAction => ({
  actionId: crypto.randomUUID(),
  entityType: 'JOB',
  entityId: 'mowing',
  op: 'UPDATE',
  payload: { notes: 'old' },
  createdAt: '2026-07-01T08:00:00.000Z',
  status: 'queued',
  attempts: 0,
  userId: 'olive',
  businessId: 'the business',
  baseUpdatedAt: 'v1',
  ...fields,
});

beforeEach(async () => {
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue();
  // The backup has to go too, as `readQueue` falls back to it when the queue is broken.
  await storage.remove(KEY, BACKUP_KEY);
  as('olive');
});

// Each case alters one field of the earlier change. One payload means that the edit was merged and
// its value won; two mean that it was added behind the earlier change.
test.each<[string, Partial<QueuedAction>, Record<string, unknown>[]]>([
  ['an edit', {}, [{ notes: 'new' }]],
  ['a new job', { op: 'CREATE' }, [{ notes: 'new' }]],
  ["somebody else's edit", { userId: 'omar' }, [{ notes: 'old' }, { notes: 'new' }]],
  ['an edit for another business', { businessId: 'other' }, [{ notes: 'old' }, { notes: 'new' }]],
  ['an edit on its way', { sentAt: '2026-07-01' }, [{ notes: 'old' }, { notes: 'new' }]],
  ['an edit of an older version', { baseUpdatedAt: 'v0' }, [{ notes: 'old' }, { notes: 'new' }]],
  ['a refused edit', { status: 'error' }, [{ notes: 'old' }, { notes: 'new' }]],
  [
    'a step of the timer',
    { timerGuard: { startedAt: null, running: false } },
    [{ notes: 'old' }, { notes: 'new' }],
  ],
])('an edit after %s', async (_case, earlier, payloads) => {
  await store([change(earlier)]);
  await updateJobOffline('mowing', { notes: 'new' }, 'v1');
  expect((await getQueue()).map(({ payload }) => payload)).toEqual(payloads);
});

// `joinQueue` looks only at the last waiting change of the job. That is the timer step, which
// takes no merges, so the "completed" can't slip past it into the first edit.
test('a later edit never joins one from before a step of the timer', async () => {
  await updateJobOffline('mowing', { notes: 'gate' }, 'v1');
  await updateJobOffline('mowing', { started_at: '08:00' }, 'v1', undefined, undefined, {
    startedAt: null,
    running: false,
  });
  await updateJobOffline('mowing', { status: 'completed' }, 'v1');
  const payloads = (await getQueue()).map(({ payload }) => payload);
  expect(payloads).toEqual([{ notes: 'gate' }, { started_at: '08:00' }, { status: 'completed' }]);
});

test.each(['before', 'after'])(
  'a visit that is skipped %s its series moves is so in that order',
  async (when) => {
    const skip = () => updateJobOffline('second', { status: 'skipped' }, 'v1');
    const date = '2030-03-02';
    const move = { originalDate: '2030-03-01', newDate: date } as ReanchorIntent;
    // Gives each visit a waiting change that a later one could join. Without the check for series
    // moves, the move would join the first entry and overtake the skip, or the skip would join the
    // second and overtake the move.
    for (const visit of ['first', 'second']) await updateJobOffline(visit, { notes: 'gate' }, 'v1');
    if (when === 'before') await skip();
    await updateJobOffline('first', { scheduled_date: date }, 'v1', move);
    if (when === 'after') await skip();
    // Entries with only notes give undefined here and are filtered out below.
    const order = (await getQueue()).map(({ payload }) => payload.status ?? payload.scheduled_date);
    expect(order.filter(Boolean)).toEqual(when === 'before' ? ['skipped', date] : [date, 'skipped']);
  },
);

// The price of 80 joins the first change, as the lines it starts from (45) are those the first one
// ended with. The length of 30 joins too, but the last change starts from 30 while the waiting
// series change ends with 45, so it stays apart.
test('changes for all visits stay apart when their visit got another length for itself in between', async () => {
  const lasting = (duration_minutes: number) => ({ base: { duration_minutes } });
  const change = (before: number, after: number) =>
    ({ lines: { before: lasting(before), after: lasting(after) } }) as unknown as ReanchorIntent;
  await updateJobOffline('mowing', { price: 70 }, 'v1', change(45, 45));
  await updateJobOffline('mowing', { price: 80 }, 'v1', change(45, 45));
  await updateJobOffline('mowing', { duration_minutes: 30 }, 'v1');
  await updateJobOffline('mowing', { price: 90 }, 'v1', change(30, 30));
  expect((await getQueue()).map(({ payload }) => payload)).toEqual([
    { price: 80, duration_minutes: 30 },
    { price: 90 },
  ]);
});

test.each(['all following visits', 'this visit'])(
  'a series still stands where it was before the first move, which was of %s',
  async (first) => {
    const reanchor = (originalDate: string, newDate: string) => ({ originalDate, newDate }) as ReanchorIntent;
    const guard = (originalDate: string): MoveGuard => ({
      originalDate,
      paymentStatus: 'unpaid',
      invoiceId: null,
    });
    const whole = first === 'this visit' ? undefined : reanchor('2030-03-01', '2030-03-10');
    await updateJobOffline('mowing', { scheduled_date: '2030-03-10' }, 'v1', whole, guard('2030-03-01'));
    // `keepsRhythm` survives the merge only if the first move was of this visit alone. After a
    // move of the whole series, `merge` sets it to false. The original date comes from the first
    // change's `reanchor`, or else from its `moveGuard`.
    const next = { ...reanchor('2030-03-10', '2030-03-12'), keepsRhythm: true };
    await updateJobOffline('mowing', { scheduled_date: '2030-03-12' }, 'v1', next, guard('2030-03-10'));
    expect(await getQueue()).toMatchObject([
      {
        payload: { scheduled_date: '2030-03-12' },
        reanchor: {
          originalDate: '2030-03-01',
          newDate: '2030-03-12',
          keepsRhythm: first === 'this visit',
        },
        moveGuard: { originalDate: '2030-03-01' },
      },
    ]);
  },
);

// For the second completion `joinQueue` returns the same queue, so nothing is stored and 09:00
// stays.
test('a visit of a season is completed once, at the first time', async () => {
  for (const time of ['09:00', '10:00']) await queueSeasonalCompletion('mowing', time);
  expect((await getQueue()).map(({ payload }) => payload)).toEqual([{ completed_at: '09:00' }]);
});

// The backend has no row for a refused booking, so the deletion removes it from the queue and
// isn't queued itself.
test('an edit gives a refused new client another chance; deleting a refused new job forgets it', async () => {
  const refused = { op: 'CREATE', status: 'error', attempts: 3 } as const;
  await store([change({ ...refused, entityType: 'CLIENT', entityId: 'ada' }), change(refused)]);
  await updateClientOffline('ada', { phone: '0400' });
  await deleteJobOffline('mowing');
  expect(await getQueue()).toMatchObject([
    { entityId: 'ada', op: 'CREATE', status: 'queued', attempts: 0, payload: { phone: '0400' } },
  ]);
});

test('a new price is sent with the booking of a series only if that was refused, perhaps for its price', async () => {
  const booking = { op: 'CREATE', payload: { price: 60, frequency: 'Weekly' } } as const;
  // An error and a single failed attempt both count as refused. The untouched booking keeps 60,
  // since the server makes the later visits like it, and 70 follows as a change of one visit.
  for (const refused of [{ status: 'error', attempts: 3 }, { attempts: 1 }, {}] as const) {
    await store([change({ ...booking, ...refused })]);
    await updateJobOffline('mowing', { price: 70 });
    const prices = (await getQueue()).map(({ payload }) => payload.price);
    expect(prices).toEqual('attempts' in refused ? [70] : [60, 70]);
  }
});

test('a full queue gives up what failed, and refuses more when nothing did', async () => {
  // The ids are numbers, so the edit of `another` finds nothing to merge with.
  const waiting = (count: number) =>
    Array.from({ length: count }, (_, index) => change({ entityId: `${index}` }));
  // 497 waiting and 3 failed changes reach the limit of 500. The failed ones are dropped and the
  // edit is added, which makes 498.
  await store([...waiting(497), ...[1, 2, 3].map(() => change({ status: 'error' }))]);
  await updateJobOffline('another', { notes: 'new' });
  expect(await getQueueStats()).toMatchObject({ total: 498, errors: 0 });

  await store(waiting(500));
  const refusals = [
    () => createJobOffline({}),
    () => updateJobOffline('another', {}),
    () => deleteJobOffline('another'),
    () => queueSeasonalCompletion('another', '09:00'),
    () => createClientOffline({}),
    () => updateClientOffline('another', {}),
    () => clockInOffline({ id: 'shift' }),
  ];
  for (const refused of refusals) {
    await expect(refused()).rejects.toThrow("Couldn't save this change for later. Please try again.");
  }
  expect(await getQueueStats()).toMatchObject({ total: 500, queued: 500 });
});

// The first two texts fail to parse. The last two are valid JSON but no list, which `parseQueue`
// also reports as a `SyntaxError`.
test.each(['', '[{"actionId":', 'null', '{}'])(
  'the backup stands in for a broken queue: %j',
  async (broken) => {
    await store([change()]);
    // `saveQueue` doesn't wait for the backup to be written, so the test must do so before it
    // breaks the queue.
    await vi.waitFor(async () => expect(await storage.get(BACKUP_KEY)).toContain('mowing'));
    await storage.set(KEY, broken);
    expect(await getQueue()).toHaveLength(1);
    // Reading doesn't restore the backup: it could overwrite a newer queue.
    expect(await storage.get(KEY)).toBe(broken);

    await updateJobOffline('edging', { notes: 'new' });
    expect((await getQueue()).map(({ entityId }) => entityId)).toEqual(['mowing', 'edging']);
  },
);

// A failed read is no `SyntaxError`, so `readQueue` throws instead of returning an empty list.
// Otherwise the edit would be stored as the whole queue and the waiting change would be lost.
test('a store that can not be read for a moment keeps its queue', async () => {
  await store([change()]);
  const get = vi.spyOn(storage, 'get').mockRejectedValue(new Error('busy'));
  expect(await getQueue()).toEqual([]);
  await expect(updateJobOffline('edging', { notes: 'new' })).rejects.toThrow("Couldn't save this change");
  get.mockRestore();
  expect((await getQueue()).map(({ entityId }) => entityId)).toEqual(['mowing']);
});

test('what screens ask of the queue is about the signed-in member', async () => {
  const booking = { op: 'CREATE', bushNoteId: 'own note' } as const;
  await store([
    change(booking),
    change({ ...booking, bushNoteId: "Omar's note", userId: 'omar' }),
    change({ op: 'DELETE', entityId: 'edging', userId: 'omar' }),
    change({ status: 'error' }),
    change({ status: 'error', userId: 'omar' }),
    change({ status: 'error', userId: undefined }),
  ]);
  // The change without a member counts as Olive's, which gives two errors. Omar's three changes
  // appear only in the total.
  expect(await getQueueStats()).toEqual({ total: 6, queued: 1, errors: 2, conflicts: 0 });
  expect(await getQueuedNoteBookingIds()).toEqual(new Set(['own note']));
  expect(await getPendingJobDeleteIds()).toEqual(new Set(['edging']));

  // The change without a member stays set aside.
  await requeueErroredActions();
  // Olive's refused change waits again, next to her booking. Omar's is requeued as well, but isn't
  // counted here.
  expect(await getQueueStats()).toMatchObject({ queued: 2, errors: 1 });
});

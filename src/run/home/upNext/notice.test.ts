import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import type { LocalNotice, LocalNotifications } from '@/platform/notifications/types';
import { storage } from '@/platform/storage';
import { setClock } from '../../../../tests/support/clock';
import type { UpNextJob } from './plan';

const { shown, phone } = vi.hoisted(() => {
  const shown = new Map<string, Partial<LocalNotice>>();
  const phone = {
    readPermission: vi.fn(async () => ({ granted: true })),
    ensureQuietChannel: vi.fn(async () => {}),
    setLoudChannel: async () => {},
    post: vi.fn(async (notice: LocalNotice) => void shown.set(notice.id, notice)),
    dismiss: async (id: string) => void shown.delete(id),
    shownIds: async () => [...shown.keys()],
    showWhileInFront() {},
  } satisfies Partial<LocalNotifications>;
  return { shown, phone };
});
vi.mock('@/platform/notifications', () => ({ localNotifications: phone }));

const today = '2025-04-10';
let identity: typeof import('@/core/identity');
let upNext: typeof import('./notice');
let jobs: UpNextJob[];

const source = { getJobs: () => jobs, today, screen: 'Home' } as const;
const done = (id: string) => upNext.announceUpNext({ ...source, completedJobIds: [id] });
const refresh = () => upNext.refreshUpNext(source);
const body = () => shown.get('tavrel-up-next')?.body;
const change = (id: string, fields: Partial<UpNextJob>) =>
  Object.assign(
    jobs.find((job) => job.id === id)!,
    fields,
  );

beforeEach(async () => {
  vi.resetModules();
  vi.resetAllMocks();
  shown.clear();
  await storage.remove(...(await storage.keys()));
  identity = await import('@/core/identity');
  upNext = await import('./notice');
  identity.setCachedUserId('sam');
  jobs = ['a', 'b', 'c'].map((id, i) => ({
    id,
    status: 'pending',
    scheduled_date: today,
    sort_order: i + 1,
    address: `${i + 1} Bay St`,
    service_type: 'Mowing',
  }));
});

test('a Done names the next job, the notice follows the run, and goes with the last job', async () => {
  expect(await refresh()).toBe('skipped');
  expect(await done('a')).toBe('posted');
  expect([...shown.values()]).toEqual([
    {
      id: 'tavrel-up-next',
      channelId: 'up-next',
      title: 'Up next',
      body: '2 Bay St · Mowing',
      data: { screen: 'Home', upNextJobId: 'b' },
    },
  ]);
  change('a', { status: 'completed' });
  expect(await refresh()).toBe('skipped');

  change('c', { sort_order: 0, status: 'pending_sync' });
  expect([await refresh(), body()]).toEqual(['posted', '3 Bay St · Mowing']);
  expect(await upNext.refreshUpNext({ ...source, getJobs: () => [] })).toBe('skipped');

  change('b', { archived: true });
  expect([await done('c'), body()]).toEqual(['cleared', undefined]);
});

test.each([
  ['09:14', 'skipped'],
  ['09:15', 'posted'],
  ['08:59', 'posted'],
])('the same next job as at 09:00, after a Done at %s: %s', async (time, outcome) => {
  setClock(`${today}T09:00[UTC]`);
  await done('c');
  vi.setSystemTime(`${today}T${time}Z`);
  expect(await done('b')).toBe(outcome);
});

test.each([
  [{ address: 'Sin dirección', clientName: ' Lee ' }, 'Lee · Mowing'],
  [{ address: 'No Address', clientName: 'Unknown', service_type: ' ' }, 'Your next job'],
])('%o is called "%s"', async (fields, text) => {
  change('b', fields);
  await done('a');
  expect(body()).toBe(text);
});

test("with a crew, only one's own jobs count, and helping doesn't", async () => {
  identity.setCachedHasOperators(true);
  expect(await done('a')).toBe('skipped');
  change('b', { assigned_to: 'tom', helper_id: 'sam' });
  expect(await done('b')).toBe('skipped');
  for (const id of ['a', 'c']) change(id, { assigned_to: 'sam' });
  await done('a');
  expect(body()).toBe('3 Bay St · Mowing');
});

test('of two quick Dones the second tells, and knows of both', async () => {
  expect(await Promise.all([done('a'), done('b')])).toEqual(['superseded', 'posted']);
  expect(body()).toBe('3 Bay St · Mowing');
});

test('a Done that is overtaken at the last moment is not lost', async () => {
  let second;
  phone.ensureQuietChannel.mockImplementationOnce(async () => void (second = done('b')));
  expect([await done('a'), await Promise.resolve(second)]).toEqual(['superseded', 'posted']);
  expect(body()).toBe('3 Bay St · Mowing');
});

test.each<[string, () => unknown]>([
  ['office staff', () => identity.setCachedRole('office')],
  ['who switched it off', () => upNext.setUpNextEnabled('sam', false)],
  ['a phone that forbids it', () => phone.readPermission.mockResolvedValue({ granted: false })],
  ['a phone that fails', () => phone.post.mockRejectedValue(new Error('No room'))],
])('no notice for %s', async (_who, arrange) => {
  await arrange();
  expect([await done('a'), body()]).toEqual(['skipped', undefined]);
});

test('switching it off removes the notice', async () => {
  await done('a');
  await upNext.setUpNextEnabled('sam', false);
  expect(body()).toBeUndefined();
});

test('signing out removes it, even while it is being posted', async () => {
  phone.post.mockImplementationOnce(async (notice) => {
    identity.clearAllAuthCaches();
    shown.set(notice.id, notice);
  });
  await done('a');
  await vi.waitFor(() => expect(body()).toBeUndefined());
  identity.setCachedUserId('sam');
  expect(await done('a')).toBe('posted');
});

test('a notice that an earlier start of the app left is put right', async () => {
  shown.set('tavrel-up-next', { body: 'Yesterday Rd' });
  await refresh();
  expect(body()).toBe('1 Bay St · Mowing');
});

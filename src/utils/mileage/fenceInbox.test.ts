import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { clearAllAuthCaches, setCachedBusinessId, setCachedUserId } from '@/core/identity';
import { storage } from '@/platform/storage';
import { setClock } from '../../../tests/support/clock';
import { drainMileageFences, handMileageFencesTo, type JobCrossing, queueMileageFence } from './fenceInbox';

const taken: string[] = [];
const takeAll = async ({ ref }: JobCrossing) => !!taken.push(ref);

beforeEach(async () => {
  setClock('2025-04-10T09:00[UTC]');
  await storage.remove(...(await storage.keys()));
  signIn('ann');
  taken.length = 0;
  handMileageFencesTo(takeAll);
});

function signIn(user: string) {
  clearAllAuthCaches();
  setCachedUserId(user);
  setCachedBusinessId('ann');
}

const aCrossing = (ref: string, at = '2025-04-10T09:00:00.000Z'): JobCrossing => ({ ref, type: 'exit', at });
const queue = (ref: string, user = 'ann', at?: string) => queueMileageFence(user, 'ann', aCrossing(ref, at));
const drain = (ms = 1500) => drainMileageFences(Date.now() + ms);

test('crossings are taken once each in their order, and wait behind one that can’t be taken yet', async () => {
  await Promise.all([queue('a'), queue('b'), queue('a'), queue('c')]);
  handMileageFencesTo(async (event) => event.ref !== 'b' && takeAll(event));
  await drain();
  await drain();
  expect(taken).toEqual(['a']);
  handMileageFencesTo(() => Promise.reject(new Error('The store is full')));
  await drain();
  handMileageFencesTo(takeAll);
  await drain(0);
  expect(taken).toEqual(['a']);
  await drain();
  expect(taken).toEqual(['a', 'b', 'c']);
});

test('who signs in meanwhile gets none of the other’s, and a crossing that comes meanwhile isn’t lost', async () => {
  await Promise.all([queue('a'), queue('b'), queue('kim’s', 'kim')]);
  handMileageFencesTo(async (event) => {
    await queue('late');
    signIn('kim');
    return takeAll(event);
  });
  await drain();
  expect(taken).toEqual(['a']);
  handMileageFencesTo(takeAll);
  await drain();
  signIn('ann');
  await drain();
  expect(taken).toEqual(['a', 'kim’s', 'b', 'late']);
});

test('a drain ends at its deadline, and keeps others out while its crossing is still being handed over', async () => {
  await Promise.all([queue('a'), queue('b')]);
  let finish: (isTaken: boolean) => void = () => {};
  const take = vi.fn(() => new Promise<boolean>((resolve) => (finish = resolve)));
  handMileageFencesTo(take);
  await drain(50);
  await vi.waitFor(() => expect(take).toHaveBeenCalled());
  await drain();
  expect(take).toHaveBeenCalledTimes(1);
  setClock('2025-04-10T09:01[UTC]');
  finish(true);
  handMileageFencesTo(takeAll);
  await vi.waitFor(async () => {
    await drain();
    expect(taken).toEqual(['b']);
  });
});

test('what is two weeks old goes, as nobody takes the crossings of a crew member’s phone', async () => {
  await queue('old', 'ann', '2025-03-27T08:59:59.000Z');
  await queue('kept', 'ann', '2025-03-27T09:00:00.000Z');
  await queue('new');
  await drain();
  expect(taken).toEqual(['kept', 'new']);
});

test('a broken inbox is left as it is', async () => {
  const key = 'MILEAGE_FENCES_V1:ann:ann';
  await storage.set(key, '{}');
  await expect(queue('a')).rejects.toThrow('mileage_fence_inbox_invalid');
  await drain();
  expect([await storage.get(key), taken]).toEqual(['{}', []]);
});

/*
 * Checks the queue of expense reviews from queueing to the backend's row, with faults and a
 * network state that the tests control. The usual path is to queue through the small helpers, run
 * a sync, then compare three things: the counts it returns, what is left in the queue, and the
 * expense as the database holds it. The reviews of all members share one storage entry, so each
 * test starts with that entry removed, the owner signed in, no faults and a network. Tests that
 * need something to happen in the middle of a sync stall a request, act, and then release it.
 */
import 'fake-indexeddb/auto';
import { beforeEach, expect, test } from 'vitest';
import { setCachedBusinessId, setCachedUserId } from '@/core/identity';
import { storage } from '@/platform/storage';
import { signInApp } from '../../tests/support/app';
import { freshBackend } from '../../tests/support/backend';
import { setOnline } from '../../tests/support/network';
import { people, type PersonName } from '../../tests/support/people';
import { anExpense } from '../../tests/support/records';
import {
  discardExpenseReviewAction,
  pendingExpenseReviewActions,
  queueExpenseReviewAction,
  syncExpenseReviewActions,
} from './reviewQueue';

/**
 * Has to equal the key in the queue's own code. With another key the clean-up would clear nothing,
 * and the tests of a full or damaged store would write where the queue never looks.
 */
const KEY = 'tavrel_expense_review_actions_v1';
const backend = freshBackend();
const { owner, office } = people;

/**
 * The queue takes the member and the business from the cached ids, so both are set here. The
 * business stays the owner's even when the office member signs in, as both work for the same one.
 */
async function signIn(who: PersonName) {
  await signInApp(backend, who);
  setCachedUserId(people[who].id);
  setCachedBusinessId(owner.id);
}

const categorise = (expenseId: string, category: string | null) =>
  queueExpenseReviewAction({ expenseId, businessId: owner.id, kind: 'category', category });
const accept = (expenseId: string) =>
  queueExpenseReviewAction({ expenseId, businessId: owner.id, kind: 'accept' });

/** What waits or failed, as "kind category status". */
async function pending(userId = owner.id) {
  const actions = await pendingExpenseReviewActions(userId, owner.id);
  // An "accept" has no category and a removed category is null. Both drop out of the text, so
  // these read "accept queued" and "category queued".
  return actions.map(({ kind, category, status }) => [kind, category, status].filter(Boolean).join(' '));
}

async function held(fields = {}) {
  const expense = anExpense({ needs_review: true, ...fields });
  await backend.insert('expenses', [expense]);
  return expense.id;
}

async function stored(id: string) {
  const { rows } = await backend.regions.AU.db.query(
    'select category, needs_review from expenses where id = $1',
    [id],
  );
  return rows[0];
}

/**
 * Both kinds of review reach the backend as such a request, so this pattern counts and disturbs
 * either.
 */
const patches = { method: 'PATCH', path: '/rest/v1/expenses' };

beforeEach(async () => {
  await storage.remove(KEY);
  await signIn('owner');
  backend.faults.reset();
  setOnline(true);
});

test('of each kind the latest review is kept, and sent once there is a network', async () => {
  const id = await held();
  // Without a network the sync returns zeros before it sends anything, and the reviews stay
  // queued.
  setOnline(false);
  await categorise(id, 'supplies');
  await accept(id);
  // Replaces "supplies" and goes to the end of the list, which is why the acceptance comes first
  // below.
  await categorise(id, 'repairs');
  expect(await syncExpenseReviewActions()).toEqual({ applied: 0, failed: 0 });
  expect(await pending()).toEqual(['accept queued', 'category repairs queued']);

  setOnline(true);
  // The second call joins the run that the first one started. Two reviews therefore cause two
  // requests, not four.
  const [one, other] = await Promise.all([syncExpenseReviewActions(), syncExpenseReviewActions()]);
  expect([one, other]).toEqual([one, { applied: 2, failed: 0 }]);
  expect(await stored(id)).toEqual({ category: 'repairs', needs_review: false });
  expect(backend.faults.requests(patches)).toHaveLength(2);
  expect(await pending()).toEqual([]);
});

test('after an answer that got lost all wait on, in their order', async () => {
  const [first, second] = [await held(), await held()];
  await accept(first);
  await accept(second);
  backend.faults.next(patches, 'lost-answer');
  // A failure that may pass ends the run, so the second review isn't tried before the first has
  // gone through. Neither is marked as failed, and the next sync sends both.
  expect(await syncExpenseReviewActions()).toEqual({ applied: 0, failed: 0 });
  expect(await pending()).toEqual(['accept queued', 'accept queued']);
  expect(await syncExpenseReviewActions()).toEqual({ applied: 2, failed: 0 });
});

test('what was deleted elsewhere fails once, and keeps back nothing', async () => {
  // This expense is built but never inserted, so the backend finds no row to update.
  const gone = anExpense().id;
  await categorise(gone, null);
  await accept(await held());
  expect(await syncExpenseReviewActions()).toEqual({ applied: 1, failed: 1 });
  expect(await pending()).toEqual(['category failed']);
  // A failed review no longer counts as waiting, so it isn't sent again. It stays listed until it
  // is discarded.
  expect(await syncExpenseReviewActions()).toEqual({ applied: 0, failed: 0 });

  await discardExpenseReviewAction(owner.id, owner.id, gone, 'category');
  expect(await pending()).toEqual([]);
});

test('a choice that was discarded while others are sent never reaches the backend', async () => {
  const [first, second] = [await held(), await held({ category: 'travel' })];
  await accept(first);
  await categorise(second, 'repairs');
  const stalled = backend.faults.next(patches, 'stall');
  const sending = syncExpenseReviewActions();
  // Waits until the first review is on its way. Only then does the discard fall between two sends,
  // where the sync reads the queue again and no longer finds the second review.
  await expect.poll(() => backend.faults.requests(patches)).toHaveLength(1);
  await discardExpenseReviewAction(owner.id, owner.id, second, 'category');
  stalled.release();
  expect(await sending).toEqual({ applied: 1, failed: 0 });
  expect(await stored(second)).toMatchObject({ category: 'travel' });
});

test('members on one phone send their own reviews alone', async () => {
  await categorise(await held(), 'repairs');
  await signIn('office');
  await accept(await held());
  expect(await syncExpenseReviewActions()).toEqual({ applied: 1, failed: 0 });
  // The owner's review was neither sent under the office member's session nor dropped.
  expect(await pending()).toEqual(['category repairs queued']);
});

test.each([
  ['taken', 'category queued'],
  ['refused', 'accept queued, category queued'],
])('a review was %s while its member signed out: the rest waits for them', async (answer, left) => {
  // An id that was never inserted makes the backend refuse the acceptance.
  const id = answer === 'taken' ? await held() : anExpense().id;
  await accept(id);
  await categorise(id, null);
  const stalled = backend.faults.next(patches, 'stall');
  const sending = syncExpenseReviewActions();
  await expect.poll(() => backend.faults.requests(patches)).toHaveLength(1);
  // The sync compares the cached member with the one it started with. After "taken" the acceptance
  // leaves the queue and the loop stops before the category. After "refused" the acceptance isn't
  // marked as failed, as the sign-out may be the cause, so both still wait.
  setCachedUserId(office.id);
  stalled.release();
  await sending;
  expect((await pending()).join(', ')).toBe(left);
});

test('holds 500 reviews, and goes on after one too many', async () => {
  const id = await held();
  await accept(id);
  const [action] = await pendingExpenseReviewActions(owner.id, owner.id);
  // Copies of a real review, so that they have its full shape. With the owner's own one they make
  // 500, exactly the limit.
  const others = Array.from({ length: 499 }, (_, at) => ({
    ...action,
    id: `${at}`,
    userId: office.id,
    expenseId: `${at}`,
  }));
  await storage.set(KEY, JSON.stringify([action, ...others]));

  // A review of a new kind replaces nothing: 500 others remain, so it is refused. Accepting again
  // replaces the stored acceptance: 499 others remain, and it fits.
  await expect(categorise(id, 'repairs')).rejects.toThrow('expense_queue_full');
  await accept(id);
  expect(await pending()).toEqual(['accept queued']);
  expect(await pending(office.id)).toHaveLength(499);
});

test('refuses what belongs to another business, and a damaged store, which stays as it is', async () => {
  const foreign = { expenseId: 'x', businessId: office.id, kind: 'accept' } as const;
  await expect(queueExpenseReviewAction(foreign)).rejects.toThrow('expense_queue_business_mismatch');
  // The first is valid JSON but no list, the second can't be parsed. Queueing, listing and syncing
  // must all stop at the read, before anything is written over the stored text.
  for (const damaged of ['{"a":1}', '[{']) {
    await storage.set(KEY, damaged);
    await expect(accept('x')).rejects.toThrow('expense_queue_corrupt');
    await expect(pending()).rejects.toThrow('expense_queue_corrupt');
    await expect(syncExpenseReviewActions()).rejects.toThrow('expense_queue_corrupt');
    expect(await storage.get(KEY)).toBe(damaged);
  }
});

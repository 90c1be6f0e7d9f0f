import { getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { isNetReachable } from '@/core/net';
import { readKeptList } from '@/core/offline/keptList';
import { getUserSafe } from '@/core/session';
import { exclusively } from '@/platform/lock';
import { network } from '@/platform/network';
import { storage } from '@/platform/storage';
import {
  acceptExpense,
  ExpenseNotUpdatedError,
  isEmailAlreadyCounted,
  setExpenseCategory,
} from './expenseData';
import type { Expense, ExpenseReviewAction } from './types';

// Reviews that the backend hasn't confirmed, from all members who sign in on this phone, the oldest first

const KEY = 'tavrel_expense_review_actions_v1';
const MOST_ACTIONS = 500;

const readActions = () => readKeptList<ExpenseReviewAction>(KEY, 'expense_queue_corrupt');

/** Deletes the stored reviews if they are damaged, as no new ones could be stored beside them. */
export const dropDamagedReviews = (): Promise<void> =>
  exclusively(KEY, async () => {
    try {
      await readActions();
    } catch (failure) {
      if (failure instanceof SyntaxError) await storage.remove(KEY);
    }
  });

const changeActions = (change: (actions: ExpenseReviewAction[]) => ExpenseReviewAction[]): Promise<void> =>
  exclusively(KEY, async () => storage.set(KEY, JSON.stringify(change(await readActions()))));

/** The stored reviews, once the running changes are done. */
const settledActions = (): Promise<ExpenseReviewAction[]> => exclusively(KEY, readActions);

type Subject = Pick<ExpenseReviewAction, 'userId' | 'businessId' | 'expenseId' | 'kind'>;

const isSameSubject = (one: Subject, other: Subject): boolean =>
  one.userId === other.userId &&
  one.businessId === other.businessId &&
  one.expenseId === other.expenseId &&
  one.kind === other.kind;

type Review = Pick<ExpenseReviewAction, 'expenseId' | 'businessId' | 'kind' | 'category'>;

/**
 * Stores the signed-in member's review of an expense, to send it later. Replaces the member's earlier review of the
 * same kind for this expense.
 */
export async function queueExpenseReviewAction(review: Review): Promise<void> {
  const userId = getCachedUserId();
  if (!userId) throw new Error('expense_queue_identity_missing');
  const businessId = getCachedBusinessId();
  if (businessId && businessId !== review.businessId) throw new Error('expense_queue_business_mismatch');

  const id = `${Date.now()}-${Math.random()}`;
  const action: ExpenseReviewAction = { ...review, id, userId, status: 'queued' };
  await changeActions((actions) => {
    const others = actions.filter((other) => !isSameSubject(other, action));
    if (others.length >= MOST_ACTIONS) throw new Error('expense_queue_full');
    return [...others, action];
  });
}

/** The member's reviews that wait or have failed. */
export async function pendingExpenseReviewActions(
  userId: string,
  businessId: string,
): Promise<ExpenseReviewAction[]> {
  const actions = await settledActions();
  return actions.filter((action) => action.userId === userId && action.businessId === businessId);
}

export const discardExpenseReviewAction = (
  userId: string,
  businessId: string,
  expenseId: string,
  kind: ExpenseReviewAction['kind'],
): Promise<void> =>
  changeActions((actions) =>
    actions.filter((action) => !isSameSubject(action, { userId, businessId, expenseId, kind })),
  );

/** Whether the same review may succeed later. */
function shouldQueueExpenseError(error: unknown): boolean {
  if (error instanceof ExpenseNotUpdatedError || isEmailAlreadyCounted(error)) return false;
  const { status, code } = Object(error);
  return ![401, 403].includes(status) && !['42501', 'PGRST204', '42703'].includes(code);
}

interface Outcome {
  /** How many the backend took. */
  applied: number;
  /** How many it refused for good. */
  failed: number;
}

let running: Promise<Outcome> | null = null;

/** Sends the signed-in member's reviews that wait. Calls made meanwhile get the same answer. */
export function syncExpenseReviewActions(): Promise<Outcome> {
  running ??= sendActions().finally(() => (running = null));
  return running;
}

const isWaiting = ({ status }: ExpenseReviewAction) => status === 'queued';

async function sendActions(): Promise<Outcome> {
  const outcome = { applied: 0, failed: 0 };
  if (!(await settledActions()).some(isWaiting) || !isNetReachable(await network.read())) return outcome;

  const member = getCachedUserId();
  const hasLeft = () => getCachedUserId() !== member;
  const { data, error } = await getUserSafe();
  if (error) return outcome;
  const userId = data.user.id;
  const businessId = getCachedBusinessId() ?? userId;

  // Reads the queue again before each review: a discarded or replaced one must not overwrite a later choice.
  const next = async () => (await pendingExpenseReviewActions(userId, businessId)).find(isWaiting);
  for (let action = await next(); action && !hasLeft(); action = await next()) {
    const { id } = action;
    try {
      await send(action);
      await changeActions((actions) => actions.filter((other) => other.id !== id));
      outcome.applied += 1;
    } catch (failure) {
      // If the member has signed out, that may be why the backend refused. Then the review stays in the queue.
      if (shouldQueueExpenseError(failure) || hasLeft()) break;
      await changeActions((actions) =>
        actions.map((other) => (other.id === id ? { ...other, status: 'failed' } : other)),
      );
      outcome.failed += 1;
    }
  }
  return outcome;
}

const send = ({ kind, expenseId, businessId, category }: Review): Promise<Expense> =>
  kind === 'category'
    ? setExpenseCategory(expenseId, businessId, category || null)
    : acceptExpense(expenseId, businessId);

/**
 * Sends a review. If it can't be sent yet, stores it and returns "kept". Reviews run one at a time, or an earlier
 * choice could arrive after a later one.
 */
export const reviewExpense = (review: Review): Promise<Expense | 'kept'> =>
  exclusively(`${KEY}.sending`, async () => {
    if (isNetReachable(await network.read())) {
      try {
        await syncExpenseReviewActions();
        const userId = getCachedUserId();
        if (userId) {
          await discardExpenseReviewAction(userId, review.businessId, review.expenseId, review.kind);
        }
        return await send(review);
      } catch (failure) {
        if (!shouldQueueExpenseError(failure)) throw failure;
      }
    }
    await queueExpenseReviewAction(review);
    return 'kept';
  });

import { getClient } from '@/core/backend/state';
import { fetchBusiness } from '@/core/business';
import { toastError } from '@/core/dialogs';
import { getCachedBusinessId } from '@/core/identity';
import { DataError, withTimeout } from '@/core/net';
import { t } from '@/i18n/messages';
import { readKeptTaxProfile } from '../editor/editorData';
import type { TaxProfile } from '../editor/taxStep';
import {
  discardExpenseReviewAction,
  dropDamagedReviews,
  pendingExpenseReviewActions,
  syncExpenseReviewActions,
} from '../reviewQueue';
import type { Expense, ExpenseReviewAction } from '../types';
import { fetchExpenses } from './listData';

const SESSION_MS = 8000;

export interface LoadedExpenses {
  businessId: string;
  /** Includes the member's choices of categories that aren't sent yet. */
  expenses: Expense[];
  reviews: ExpenseReviewAction[];
  /** Null until it is known how the business is taxed. */
  profile: TaxProfile | null;
}

/** `known` is the profile of the last load. Returns null when nobody is signed in. */
export async function loadExpenses(known: TaxProfile | null): Promise<LoadedExpenses | null> {
  const { data } = await withTimeout(getClient().auth.getSession(), SESSION_MS);
  const userId = data.session?.user.id;
  if (!userId) return null;
  const businessId = getCachedBusinessId() ?? userId;

  const reviews = await sendReviews(userId, businessId);
  const [expenses, profile] = await Promise.all([fetchExpenses(businessId), loadProfile(businessId, known)]);
  await dropSettled(reviews, expenses);
  return { businessId, expenses: withChosenCategories(expenses, reviews), reviews, profile };
}

/** Sends the waiting reviews. Returns those that still wait or were refused. */
async function sendReviews(userId: string, businessId: string): Promise<ExpenseReviewAction[]> {
  let hasFailed = false;
  let reviews: ExpenseReviewAction[] = [];
  try {
    // What can't be sent now stays in the queue.
    await syncExpenseReviewActions().catch(() => {});
    reviews = await pendingExpenseReviewActions(userId, businessId);
    hasFailed = reviews.some(isRefused);
  } catch {
    hasFailed = true;
    await dropDamagedReviews().catch(() => {});
  }
  if (hasFailed) toastError(t('expenses.offlineChangeFailed'));
  return reviews;
}

const isRefused = ({ status }: ExpenseReviewAction) => status === 'failed';

/** Falls back on the last known profile: without one, the totals can't be shown. */
async function loadProfile(businessId: string, known: TaxProfile | null): Promise<TaxProfile | null> {
  try {
    return await fetchBusiness(businessId);
  } catch (failure) {
    if (!(failure instanceof DataError)) throw failure;
    return known ?? readKeptTaxProfile(businessId);
  }
}

/** Forgets refused reviews that no longer matter, or each load would report them again. */
async function dropSettled(
  reviews: readonly ExpenseReviewAction[],
  expenses: readonly Expense[],
): Promise<void> {
  const byId = new Map(expenses.map((expense) => [expense.id, expense]));
  for (const review of reviews.filter(isRefused)) {
    const expense = byId.get(review.expenseId);
    const isOpen = review.kind === 'accept' ? expense?.needs_review : expense;
    if (isOpen) continue;
    const { userId, businessId, expenseId, kind } = review;
    await discardExpenseReviewAction(userId, businessId, expenseId, kind).catch(() => {});
  }
}

function withChosenCategories(expenses: Expense[], reviews: readonly ExpenseReviewAction[]): Expense[] {
  const chosen = new Map(
    reviews
      .filter(({ kind, status }) => kind === 'category' && status === 'queued')
      .map(({ expenseId, category = null }) => [expenseId, category]),
  );
  return expenses.map((expense) => {
    const category = chosen.get(expense.id);
    return category === undefined ? expense : { ...expense, category, category_source: 'user' };
  });
}

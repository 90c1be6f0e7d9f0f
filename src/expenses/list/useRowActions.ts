import { useRef } from 'react';
import { confirmDialog, longToast, toast, toastError } from '@/core/dialogs';
import { getCachedUserId } from '@/core/identity';
import { t } from '@/i18n/messages';
import { pulseSelection, pulseSuccess, pulseWarning } from '@/platform/haptics';
import { askToAccept } from '../askToAccept';
import { isEmailAlreadyCounted } from '../expenseData';
import { deleteReceiptPhoto } from '@/core/receipts';
import { discardExpenseReviewAction, pendingExpenseReviewActions, reviewExpense } from '../reviewQueue';
import type { Expense, ExpenseReviewAction } from '../types';
import { deleteExpense } from './listData';
import type { ExpenseList } from './useExpenseList';

export function useRowActions({ change }: Pick<ExpenseList, 'change'>) {
  const remove = (id: string) =>
    change(({ expenses }) => ({ expenses: expenses.filter((expense) => expense.id !== id) }));
  const edit = (id: string, fields: Partial<Expense>) =>
    change(({ expenses }) => ({
      expenses: expenses.map((expense) => (expense.id === id ? { ...expense, ...fields } : expense)),
    }));

  /**
   * Reads the queued reviews again. If an acceptance was sent meanwhile, its expense no longer needs a review. Leaves
   * out the expense with the id `reviewed`, which the caller updates.
   */
  async function refreshReviews(businessId: string, reviewed?: string): Promise<void> {
    const userId = getCachedUserId();
    if (!userId) return;
    try {
      const reviews = await pendingExpenseReviewActions(userId, businessId);
      change(({ expenses, reviews: before }) => {
        const waits = new Set(reviews.map(({ id }) => id));
        const accepted = before
          .filter(({ id, kind, status }) => kind === 'accept' && status === 'queued' && !waits.has(id))
          .map(({ expenseId }) => expenseId)
          .filter((id) => id !== reviewed);
        return {
          reviews,
          expenses: expenses.map((expense) =>
            accepted.includes(expense.id) ? { ...expense, needs_review: false } : expense,
          ),
        };
      });
    } catch {
      // The next load reads the reviews again, and reports a failure.
    }
  }

  async function review(
    expense: Expense,
    action: Pick<ExpenseReviewAction, 'kind' | 'category'>,
  ): Promise<Expense | 'kept'> {
    const businessId = expense.user_id;
    try {
      const outcome = await reviewExpense({ expenseId: expense.id, businessId, ...action });
      if (outcome === 'kept') toast(t('expenses.offlineChangeQueued'));
      return outcome;
    } finally {
      // Needed even if this review was refused, as older ones from the queue may have been sent.
      await refreshReviews(businessId, action.kind === 'accept' ? expense.id : undefined);
    }
  }

  async function handleDelete(expense: Expense): Promise<void> {
    const { id, description, receipt_url } = expense;
    const isSure = await confirmDialog({
      title: t('expenses.deleteTitle'),
      message: t('expenses.deleteBody', { description: description ?? '' }),
      confirmText: t('common.delete'),
      destructive: true,
    });
    if (!isSure) return;
    pulseWarning();
    remove(id);
    const businessId = expense.user_id;
    try {
      await deleteExpense(id, businessId);
    } catch {
      change(({ expenses }) => ({ expenses: [expense, ...expenses.filter((other) => other.id !== id)] }));
      toastError(t('expenses.deleteRestoredError'));
      return;
    }
    // A load that began before the deletion may have brought the expense back.
    remove(id);
    if (receipt_url) void deleteReceiptPhoto(receipt_url);
    await forgetReviews(id, businessId);
  }

  async function forgetReviews(id: string, businessId: string): Promise<void> {
    const userId = getCachedUserId();
    if (!userId) return;
    try {
      for (const kind of ['category', 'accept'] as const) {
        await discardExpenseReviewAction(userId, businessId, id, kind);
      }
    } catch {
      toastError(t('expenses.offlineChangeFailed'));
    }
    await refreshReviews(businessId);
  }

  /** The last choice for each expense. The result of an earlier choice must not replace it on screen. */
  const choices = useRef(new Map<string, string | null>());

  /** A null `key` removes the category. */
  async function handleSetCategory(expense: Expense, key: string | null): Promise<void> {
    const { id, category, category_source } = expense;
    if ((category || null) === key) return;
    choices.current.set(id, key);
    const show = (fields: Partial<Expense>) => choices.current.get(id) === key && edit(id, fields);
    const chosen = { category: key, category_source: 'user' };
    show(chosen);
    try {
      const stored = await review(expense, { kind: 'category', category: key });
      show(stored === 'kept' ? chosen : stored); // again, as an earlier load may have brought the old category back
      pulseSelection();
    } catch {
      show({ category, category_source });
      toastError(t('expenses.categoryNotSaved'));
    }
  }

  async function handleAccept(expense: Expense): Promise<void> {
    if (!(await askToAccept())) return;
    try {
      const stored = await review(expense, { kind: 'accept' });
      if (stored === 'kept') return;
      edit(expense.id, stored);
      pulseSuccess();
    } catch (failure) {
      if (isEmailAlreadyCounted(failure)) longToast(t('expenses.emailAlreadyCounted'), 'error');
      else toastError(t('expenses.acceptFailed'));
    }
  }

  const showStored = (expense: Expense): void => edit(expense.id, expense);

  return { handleDelete, handleSetCategory, handleAccept, showStored };
}

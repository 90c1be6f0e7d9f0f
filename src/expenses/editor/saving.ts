import { getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { saveExpense } from '../expenseData';
import { uploadReceiptPhoto } from '../receipts';
import { discardExpenseReviewAction } from '../reviewQueue';
import type { Expense } from '../types';
import { type ExpenseForm, rowOf } from './form';

interface Saving {
  /** For a new expense. Another try with the same id makes no second one. */
  newId: string;
  /** Null for a new one. */
  expense: Expense | null;
  form: ExpenseForm;
  /** The user was asked for the tax. */
  hasTax: boolean;
  /** Where a new receipt's picture lies. */
  photo: string | null;
}

/** Stores the expense, without its new receipt if that can't be uploaded. */
export async function storeExpense({ newId, expense, form, hasTax, photo }: Saving) {
  const businessId = getCachedBusinessId();
  if (!businessId) throw new Error('Not authenticated');
  const uploaded = photo && (await uploadReceiptPhoto(photo));
  const receipt = uploaded || expense?.receipt_url || null;
  const row = rowOf(form, { businessId, expense, hasTax, hasPhoto: !!photo, receipt });
  await saveExpense({ id: newId, ...row }, expense?.id);
  if (expense && form.isCategoryPicked) await dropEarlierCategory(expense.id, businessId);
  return { hasReceipt: !!receipt, isPhotoMissing: !!photo && !uploaded };
}

/** A category that was chosen before, and still waits to be sent, would replace the one just saved. */
async function dropEarlierCategory(expenseId: string, businessId: string): Promise<void> {
  const userId = getCachedUserId();
  if (!userId) return;
  try {
    await discardExpenseReviewAction(userId, businessId, expenseId, 'category');
  } catch {
    // What waits can't be read, and so won't be sent either. The expense itself is saved.
  }
}

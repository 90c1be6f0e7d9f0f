import { changesOf } from '@/core/edits';
import { getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { addExpense, changeExpense } from '../expenseData';
import { uploadReceiptPhoto } from '@/core/receipts';
import { discardExpenseReviewAction } from '../reviewQueue';
import type { Expense } from '../types';
import { columnsOf, type ExpenseForm, openForm } from './form';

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

/** Stores the expense, without its new receipt if that can't be uploaded. Null when the user goes back to the form. */
export async function storeExpense({ newId, expense, form, hasTax, photo }: Saving) {
  const businessId = getCachedBusinessId();
  if (!businessId) throw new Error('Not authenticated');
  const uploaded = photo && (await uploadReceiptPhoto(photo));
  const isPhotoMissing = !!photo && !uploaded;
  const columns = columnsOf(form, hasTax);
  if (expense) {
    // The code that an older or mailed expense lacks is only supposed by the form, until the user confirms it.
    const filled = { ...columnsOf(openForm(expense), hasTax), gst_code: expense.gst_code };
    const changes = {
      ...changesOf(columns, filled),
      ...(uploaded && { receipt_url: uploaded }),
      ...(expense.needs_review && { needs_review: false }),
    };
    const saved = await changeExpense(expense, changes);
    if (!saved) return null;
    if (form.isCategoryPicked) await dropEarlierCategory(expense.id, businessId);
    return { hasReceipt: !!saved.receipt_url, isPhotoMissing };
  }
  const origin = { source: photo ? 'camera' : 'manual', category_source: 'user' };
  await addExpense({ id: newId, user_id: businessId, ...origin, ...columns, receipt_url: uploaded });
  return { hasReceipt: !!uploaded, isPhotoMissing };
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

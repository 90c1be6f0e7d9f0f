import { changesOf } from '@/core/edits';
import { getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { addExpense, changeExpense } from '../expenseData';
import { uploadReceiptPhoto } from '@/core/receipts';
import { discardExpenseReviewAction } from '../reviewQueue';
import type { Expense } from '../types';
import { columnsOf, type ExpenseForm, startingForm } from './form';

interface Saving {
  /** The id for a new expense. Saving again with the same id adds no second expense. */
  newId: string;
  /** Null for a new expense. */
  expense: Expense | null;
  form: ExpenseForm;
  /** The user is asked for the tax. */
  hasTax: boolean;
  /** The URI of a new receipt's picture. */
  photo: string | null;
}

/** Saves the expense, even if its new receipt can't be uploaded. Returns null if the user goes back to the form. */
export async function saveExpense({ newId, expense, form, hasTax, photo }: Saving) {
  const businessId = getCachedBusinessId();
  if (!businessId) throw new Error('Not authenticated');
  const uploaded = photo && (await uploadReceiptPhoto(photo));
  const isPhotoMissing = !!photo && !uploaded;
  const columns = columnsOf(form, hasTax);
  if (expense) {
    // Only columns that differ from `filled` are saved. If no tax code was stored, the form may have assumed one.
    // `filled` has the stored code, so the assumed one differs and is saved too.
    const filled = { ...columnsOf(startingForm(expense), hasTax), gst_code: expense.gst_code };
    const changes = {
      ...changesOf(columns, filled),
      ...(uploaded && { receipt_url: uploaded }),
      ...(expense.needs_review && { needs_review: false }),
    };
    const saved = await changeExpense(expense, changes);
    if (!saved) return null;
    if (form.isCategoryPicked) await dropEarlierCategory(expense.id, businessId);
    return { changed: saved, hasReceipt: !!saved.receipt_url, isPhotoMissing };
  }
  const origin = { source: photo ? 'camera' : 'manual', category_source: 'user' };
  await addExpense({ id: newId, user_id: businessId, ...origin, ...columns, receipt_url: uploaded });
  return { changed: null, hasReceipt: !!uploaded, isPhotoMissing };
}

/** Drops an earlier choice of a category that still waits to be sent, as it would replace the one just saved. */
async function dropEarlierCategory(expenseId: string, businessId: string): Promise<void> {
  const userId = getCachedUserId();
  if (!userId) return;
  try {
    await discardExpenseReviewAction(userId, businessId, expenseId, 'category');
  } catch {
    // If the queue can't be read, nothing from it is sent either.
  }
}

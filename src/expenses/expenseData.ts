import { getClient } from '@/core/backend/state';
import type { Update } from '@/core/database';
import { isMissingColumnError } from '@/core/dbErrors';
import { saveEdit, type ColumnGroup } from '@/core/edits';
import { dataOf, isDuplicateKey, messageOf } from '@/core/net';
import { priceText } from './editor/form';
import type { Expense, NewExpense } from './types';

const SAVE_MS = 10_000;
const REVIEW_MS = 8000;

// Backends that have not been updated yet lack the second group, or both.
const EXPENSE_V2_COLUMNS = ['vendor', 'category_source', 'source', 'needs_review'] as const;
const EXPENSE_V3_COLUMNS = ['gst_code', 'gst_amount', 'is_capital'] as const;
const NEWER_COLUMNS = [...EXPENSE_V2_COLUMNS, ...EXPENSE_V3_COLUMNS];

/** The expense was deleted meanwhile, or the member may not change it. */
export class ExpenseNotUpdatedError extends Error {
  override name = 'ExpenseNotUpdatedError';

  constructor() {
    super('expense_not_updated');
  }
}

/**
 * Whether the expense was refused because the totals already include another expense from the same e-mail. An e-mail
 * often has the same purchase in its text and in its attachment.
 */
export const isEmailAlreadyCounted = (error: unknown): boolean =>
  Object(error).code === '23505' && messageOf(error).includes('expenses_one_counted_email_uniq');

/** A copy without the columns of both later versions. */
const withoutV2Columns = <Fields extends object>(row: Fields) =>
  Object.fromEntries(
    Object.entries(row).filter(([column]) => !NEWER_COLUMNS.some((newer) => newer === column)),
  ) as Omit<Fields, (typeof NEWER_COLUMNS)[number]>;

/** Writes the fields, but leaves the newer columns out if the backend lacks any. */
async function writeKnown<Fields extends object, Answer>(
  fields: Fields,
  write: (fields: Fields | ReturnType<typeof withoutV2Columns<Fields>>) => Promise<Answer>,
): Promise<Answer> {
  try {
    return await write(fields);
  } catch (error) {
    if (!isMissingColumnError(error)) throw error;
    return write(withoutV2Columns(fields));
  }
}

async function updateOnce(id: string, businessId: string, fields: Update<'expenses'>, ms: number) {
  const expenses = getClient().from('expenses');
  const [changed] = await dataOf(
    expenses.update(fields).eq('id', id).eq('user_id', businessId).select('*'),
    ms,
  );
  if (!changed) throw new ExpenseNotUpdatedError();
  return changed;
}

/**
 * Stores a new expense under the id that its form has made. If the answer to a first try was lost, the next try updates
 * the same row, and nothing counts twice.
 */
export async function addExpense({ id, ...fields }: NewExpense & { id: string }): Promise<void> {
  try {
    await writeKnown({ id, ...fields }, (row) => dataOf(getClient().from('expenses').insert(row), SAVE_MS));
  } catch (error) {
    if (!isDuplicateKey(error) || isEmailAlreadyCounted(error)) throw error;
    await writeKnown(fields, (values) => updateOnce(id, fields.user_id, values, SAVE_MS));
  }
}

const PRICE: ColumnGroup<'expenses'> = {
  columns: ['amount', 'gst_included', 'gst_code', 'gst_amount'],
  show: priceText,
};

/** Returns null if the user is asked which price to keep, and goes back to the form. */
export const changeExpense = (expense: Expense, changes: Update<'expenses'>): Promise<Expense | null> => {
  const { id, user_id } = expense;
  const edit = { loaded: expense, together: [PRICE], ms: SAVE_MS };
  return writeKnown(changes, (known) => saveEdit('expenses', { id, user_id }, { ...edit, changes: known }));
};

/** Null removes the category. A chosen category also applies to the vendor's next receipts. */
export const setExpenseCategory = (
  id: string,
  businessId: string,
  category: string | null,
): Promise<Expense> =>
  writeKnown({ category, category_source: 'user' }, (fields) =>
    updateOnce(id, businessId, fields, REVIEW_MS),
  );

/** Ends a receipt's review, so that the receipt counts. */
export const acceptExpense = (id: string, businessId: string): Promise<Expense> =>
  updateOnce(id, businessId, { needs_review: false }, REVIEW_MS);

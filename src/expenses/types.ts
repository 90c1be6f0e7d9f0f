import type { Insert, Row } from '@/core/database';

export type Expense = Row<'expenses'>;

export type NewExpense = Insert<'expenses'>;

/** A review of an expense, kept on the phone. */
export interface ExpenseReviewAction {
  id: string;
  userId: string;
  businessId: string;
  expenseId: string;
  /** "accept" ends a receipt's review, so that the totals include the receipt. "category" changes the category. */
  kind: 'accept' | 'category';
  /** Null removes the category. Absent from "accept". */
  category?: string | null;
  /** "failed": the backend refused it for good. It stays, so that the screen can tell the user. */
  status: 'queued' | 'failed';
}

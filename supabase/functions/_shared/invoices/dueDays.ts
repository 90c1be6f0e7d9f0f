import { daysAfter } from '../businessDay.ts';
import { isOneOf, OWED_INVOICE_STATUSES } from '../states.ts';

/**
 * How long a client has to pay, from the day of the invoice. The database has the same numbers in
 * `private.visit_due_days` and `private.is_overdue`.
 */
export const VISIT_DUE_DAYS = 7;
export const SEASON_DUE_DAYS = 14;

const UNPAID_STATES = [...OWED_INVOICE_STATUSES, 'disputed'] as const;

interface Debt {
  status?: string | null;
  due_date?: string | null;
  issue_date?: string | null;
  paid_at?: string | null;
  /** When a payment began that is still under way. */
  processing_at?: string | null;
  seasonal_plan_id?: string | null;
  /** "none" means that the client couldn't be reached, so the days to pay haven't begun. */
  sent_via?: string | null;
}

/**
 * Whether the invoice should have been paid before `today`, the business's day. Without a due date, only a season's
 * bill can be overdue, as its terms are agreed. The database has the same rule as `private.is_overdue`.
 */
export function isOverdue(invoice: Debt, today: string): boolean {
  const { status, due_date, issue_date, paid_at, processing_at, seasonal_plan_id, sent_via } = invoice;
  if (paid_at || processing_at || sent_via === 'none' || !isOneOf(UNPAID_STATES, status)) return false;
  const dueDay = due_date ?? (seasonal_plan_id && issue_date && daysAfter(issue_date, SEASON_DUE_DAYS));
  return !!dueDay && dueDay < today;
}

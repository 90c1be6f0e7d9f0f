import type { Tone } from '@/app/ui/tones';
import { t } from '@/i18n/messages';
import { isOverdueBill } from '../../../agreements';
import { shortDate } from '../../../format';
import type { SeasonalBill, SeasonalVisit } from '../../../types';

// The states of visits and bills, in words. `today` is the business's day.

type State = [text: string, tone: Tone];

export function visitState({ status, scheduled_date }: SeasonalVisit, today: string): State {
  if (status === 'completed') return [t('seasonals.visitDone'), 'success'];
  if (status === 'skipped') return [t('seasonals.visitSkipped'), 'quiet'];
  if (status === 'washed_out') return [t('seasonals.visitWashedOut'), 'quiet'];
  if (scheduled_date && scheduled_date < today) return [t('seasonals.visitNotDone'), 'warning'];
  return [t('seasonals.visitBooked'), 'quiet'];
}

export function billState(bill: SeasonalBill, today: string): State {
  const { status, paid_at, due_date } = bill;
  if (status === 'paid' || paid_at) return [t('seasonals.billPaid'), 'success'];
  if (status === 'processing') return [t('seasonals.billProcessing'), 'warning'];
  if (status === 'failed') return [t('seasonals.billFailed'), 'danger'];
  if (isOverdueBill(bill, today)) return [t('seasonals.billOverdue'), 'danger'];
  if (status === 'draft') return [t('seasonals.billNotSent'), 'quiet'];
  if (due_date) return [t('seasonals.billDue', { date: shortDate(due_date) }), 'quiet'];
  return [t('seasonals.billSent'), 'quiet'];
}

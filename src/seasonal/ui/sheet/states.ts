import type { ThemePalette } from '@/app/ui/theme';
import { successText } from '@/app/ui/tones';
import { t } from '@/i18n/messages';
import { isOverdueBill } from '../../agreements';
import { shortDate } from '../../format';
import type { SeasonalBill, SeasonalVisit } from '../../types';

// How visits and bills stand, in words. `today` is the business's day.

type Tone = 'good' | 'warning' | 'danger' | 'plain' | 'muted';
type State = [text: string, tone: Tone];

export const toneColor = (colors: ThemePalette, tone: Tone): string =>
  ({
    good: successText(colors),
    warning: colors.warningText,
    danger: colors.danger,
    plain: colors.textSecondary,
    muted: colors.textMuted,
  })[tone];

export function visitState({ status, scheduled_date }: SeasonalVisit, today: string): State {
  if (status === 'completed') return [t('seasonals.visitDone'), 'good'];
  if (status === 'skipped') return [t('seasonals.visitSkipped'), 'muted'];
  if (status === 'washed_out') return [t('seasonals.visitWashedOut'), 'muted'];
  if (scheduled_date && scheduled_date < today) return [t('seasonals.visitNotDone'), 'warning'];
  return [t('seasonals.visitBooked'), 'plain'];
}

export function billState(bill: SeasonalBill, today: string): State {
  const { status, paid_at, due_date } = bill;
  if (status === 'paid' || paid_at) return [t('seasonals.billPaid'), 'good'];
  if (status === 'processing') return [t('seasonals.billProcessing'), 'warning'];
  if (status === 'failed') return [t('seasonals.billFailed'), 'danger'];
  if (isOverdueBill(bill, today)) return [t('seasonals.billOverdue'), 'danger'];
  if (status === 'draft') return [t('seasonals.billNotSent'), 'muted'];
  if (due_date) return [t('seasonals.billDue', { date: shortDate(due_date) }), 'plain'];
  return [t('seasonals.billSent'), 'plain'];
}

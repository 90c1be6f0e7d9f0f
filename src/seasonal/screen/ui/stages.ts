import { Colors } from '@/app/ui/theme';
import { hasLostEmail } from '@/clients/emailStatus';
import { getBusinessToday } from '@/core/businessDay';
import { firstNameOf } from '@/i18n/names';
import { t, type TextKey } from '@/i18n/messages';
import { clientFirstName } from '@/jobs/series/billingSeason';
import { daysBetween, shortDate, visitDate } from '../../format';
import type { SeasonalAgreement, SeasonalStage } from '../../types';

// The states of agreements, in words and colours.

const LABEL_KEYS: Record<SeasonalStage, TextKey> = {
  book: 'seasonals.stageAccepted',
  attention: 'seasonals.stagePaymentDue',
  active: 'seasonals.stageActive',
  sent: 'seasonals.stageSent',
  draft: 'seasonals.stageDraft',
  ended: 'seasonals.stageEnded',
};

export const stageLabel = (stage: SeasonalStage): string => t(LABEL_KEYS[stage]);

/** The badge's colours, in both themes. */
export const STAGE_COLOR: Record<SeasonalStage, string> = {
  book: Colors.success,
  attention: Colors.danger,
  active: Colors.success,
  sent: Colors.warningText,
  draft: '#6b7280',
  ended: '#9ca3af',
};

export const isAgreed = ({ planId, acceptedAt }: SeasonalAgreement): boolean => !!planId || !!acceptedAt;

export const isRunning = ({ planId, stage }: SeasonalAgreement): boolean => !!planId && stage !== 'ended';

export const nameInTexts = ({ client }: Pick<SeasonalAgreement, 'client'>): string =>
  clientFirstName(firstNameOf(client?.invoice_name) || client?.name);

/** It is too late to accept or book the season. */
export const hasMissedStart = ({ stage, startDate }: SeasonalAgreement): boolean =>
  ['draft', 'sent', 'book'].includes(stage) && startDate < getBusinessToday();

/** The offer waits for its client's answer, but the e-mail with it wasn't delivered. */
export const isOfferEmailLost = ({ stage, quote }: SeasonalAgreement): boolean =>
  stage === 'sent' && !!quote && hasLostEmail(quote);

const ENDED_KEYS = {
  withdrawn: 'seasonals.lineWithdrawn',
  finished: 'seasonals.lineFinished',
  cancelled: 'seasonals.lineCancelled',
} as const;

/** Where an agreement stands, in one line. */
export function stageLine(agreement: SeasonalAgreement): string {
  const { stage, since, startDate, nextVisit, nextBillingDate, endedReason } = agreement;
  if (hasMissedStart(agreement)) return t('quickAdd.seasonalStartPassed');
  if (isOfferEmailLost(agreement)) return t('jobCard.emailBouncedTitle');
  switch (stage) {
    case 'draft':
      return t('seasonals.lineDraft', { date: shortDate(since) });
    case 'sent':
      return t('seasonals.lineSent', { date: shortDate(since), name: nameInTexts(agreement) });
    case 'book':
      return t('seasonals.lineBook', { date: shortDate(startDate) });
    case 'attention':
      return overdueLine(agreement);
    case 'active':
      if (nextVisit) return t('seasonals.lineNextVisit', { date: visitDate(nextVisit.scheduled_date) });
      if (nextBillingDate) return t('seasonals.lineNextBill', { date: shortDate(nextBillingDate) });
      return t('seasonals.lineRunning');
    case 'ended':
      return t(ENDED_KEYS[endedReason ?? 'cancelled']);
  }
}

function overdueLine({ overdueBills: [bill] }: SeasonalAgreement): string {
  if (bill?.status === 'failed') return t('seasonals.lineFailed', { date: shortDate(bill.issue_date) });
  const days = daysBetween(bill?.due_date ?? bill?.issue_date, getBusinessToday());
  return t('seasonals.lineOverdue', { days });
}

import { Colors } from '@/app/ui/theme';
import type { InvoiceStatus } from '@/core/states';
import { t, type TextKey } from '@/i18n/messages';
import type { SeasonalStage } from '@/seasonal/types';
import type { CardState, CardStatus } from './cardStatus';

// The card statuses of quotes and seasonal agreements.

const { success, danger, warningText, textSecondary } = Colors;

const standing = (state: CardState, labelKey: TextKey, badgeColor: string): CardStatus => ({
  state,
  label: t(labelKey),
  badgeColor,
  strikethrough: false,
  primary: null,
  swipeLeft: null,
  swipeRight: null,
});

interface Quote {
  status?: InvoiceStatus | null;
  accepted_at?: string | null;
}

export function quoteStatus(quote: Quote, isBooked: boolean, isExpired: boolean): CardStatus {
  const isAccepted = quote.status === 'sent' && !!quote.accepted_at;
  const status = {
    ...quoteStanding(quote, isBooked, isAccepted, isExpired),
    strikethrough: quote.status === 'void',
  };
  if (isAccepted && !isBooked) {
    return { ...status, primary: 'schedule', primaryLabel: t('quotes.schedule'), primaryTone: 'green' };
  }
  return quote.status === 'draft'
    ? { ...status, primary: 'send', primaryLabel: t('quotes.sendQuote'), primaryTone: 'danger' }
    : status;
}

function quoteStanding({ status }: Quote, isBooked: boolean, isAccepted: boolean, isExpired: boolean) {
  if (isBooked) return standing('quote_booked', 'quotes.booked', success);
  if (isAccepted) return standing('quote_accepted', 'quotes.accepted', success);
  if (status === 'void') return standing('voided', 'quotes.voided', textSecondary);
  if (status === 'draft') return standing('created', 'quotes.notSent', danger);
  return isExpired
    ? standing('pending', 'quoteExpiry.expired', danger)
    : standing('pending', 'term.pending', warningText);
}

export function agreementStatus(stage: SeasonalStage): CardStatus {
  switch (stage) {
    case 'book':
      return {
        ...standing('agreement_book', 'seasonals.stageAccepted', success),
        primary: 'book',
        primaryLabel: t('seasonals.bookFirstVisit'),
      };
    case 'attention':
      return standing('agreement_active', 'seasonals.stagePaymentDue', danger);
    case 'active':
      return standing('agreement_active', 'seasonals.stageActive', success);
    case 'sent':
      return standing('pending', 'seasonals.stageSent', warningText);
    case 'draft':
      return standing('created', 'seasonals.stageDraft', warningText);
    case 'ended':
      return { ...standing('agreement_ended', 'seasonals.stageEnded', warningText), strikethrough: true };
  }
}

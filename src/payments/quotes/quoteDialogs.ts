import { chooseDialog, confirmDialog } from '@/core/dialogs';
import { getCachedCountry } from '@/core/identity';
import { shortDay } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import { formatQuoteDay } from '@/invoicing/quotes/quoteValidity';
import type { QuoteVisit } from './quoteVisits';
import { quoteRecipient } from './recipientData';

/** Asks before an expired quote is e-mailed again with `day` as its new last day. */
export async function confirmResendNewDate(
  quoteId: string,
  day: string,
  fallbackName?: string | null,
): Promise<boolean> {
  const recipient = await quoteRecipient(quoteId);
  const name = recipient?.name || fallbackName?.trim() || t('quotes.thisClientFallback');
  const date = formatQuoteDay(day, getDateLocale(getCachedCountry()));
  return confirmDialog({
    title: t('quoteExpiry.resendConfirmTitle'),
    message: recipient?.email
      ? t('quoteExpiry.resendConfirmBody', { name, email: recipient.email, date })
      : t('quoteExpiry.resendConfirmBodyNoEmail', { name, date }),
    confirmText: t('quoteExpiry.resendConfirmButton'),
    cancelText: t('common.cancel'),
  });
}

/** Asks whether voiding a quote also deletes its booked site visit. */
export async function chooseQuoteVisitRemoval(
  { date }: Pick<QuoteVisit, 'date'>,
  locale: string,
): Promise<'both' | 'quote_only' | 'cancel'> {
  const chosen = await chooseDialog({
    title: t('siteVisit.removeVisitTitle'),
    message: t('siteVisit.removeVisitBody', { date: date ? shortDay(date, locale) : '' }),
    items: [{ label: t('siteVisit.removeBoth'), destructive: true }, { label: t('siteVisit.keepVisit') }],
  });
  if (chosen === null) return 'cancel';
  return chosen === 0 ? 'both' : 'quote_only';
}

import { confirmDialog, type ConfirmRequest, toastError } from '@/core/dialogs';
import { getCachedCountry } from '@/core/identity';
import { getDateLocale } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import { deleteJobSoft } from '@/jobs/series/deleteJob';
import { chooseQuoteVisitRemoval } from './quoteDialogs';
import type { QuoteVisit } from './quoteVisits';

/** Asks before a quote is voided. `question` is for quotes without a booked site visit. */
export async function askQuoteRemoval(visit: QuoteVisit | undefined, question: ConfirmRequest) {
  if (visit?.state === 'booked') return chooseQuoteVisitRemoval(visit, getDateLocale(getCachedCountry()));
  return (await confirmDialog({ ...question, destructive: true })) ? 'quote_only' : 'cancel';
}

/** Call after the quote was voided. Tells the user if the visit stays. */
export async function removeSiteVisit({ jobId }: QuoteVisit): Promise<void> {
  const result = await deleteJobSoft({ jobId }).catch(() => null);
  if (!result?.archived) toastError(t('siteVisit.visitRemoveFailed'));
}

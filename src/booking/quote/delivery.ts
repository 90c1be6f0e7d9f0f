import { toast, toastError } from '@/core/dialogs';
import { getRegionalUrl } from '@/core/backend/state';
import { t } from '@/i18n/messages';
import { buildInvoiceViewUrl, buildPdfInvoiceUrl } from '@/app/site/invoiceLinks';
import { openInvoicePdf } from '@/invoicing/invoicePdf';
import { generateLinks } from '@/invoicing/send/generateLinks';
import { validityColumns } from '@/invoicing/quotes/quoteValidity';
import type { Wizard } from '../types';
import type { QuoteDeliveryMethod } from '@/invoicing/delivery/clientChannels';
import { type QuoteWithParties, saveQuote, showFailure, showStatus } from './createQuote';
import { logFailure, sendQuote, UnconfirmedSendingError } from './sending';

/** Saves the quote, then does with it what the owner chose. Never fails. */
export async function handleQuoteDelivery(w: Wizard, method: QuoteDeliveryMethod): Promise<void> {
  const { client, quoteStage, quoteValidity } = w.store.get();
  if (!client || quoteStage === 'processing' || quoteStage === 'done') return;
  // Only the delivery step asks for the validity.
  const validity = quoteStage === 'delivery' ? validityColumns(quoteValidity) : null;
  w.store.set({ quoteStage: 'processing', quoteStatusText: t('quickAdd.creatingQuote'), bannerNotice: null });

  let quote;
  try {
    quote = await saveQuote(w, client.id, validity);
    if (!quote) return w.store.set({ quoteStage });
  } catch (failure) {
    logFailure('Saving')(failure);
    showFailure(w, failure, 'quickAdd.somethingWrong');
    w.store.set({ quoteStage: 'delivery' });
    return;
  }

  try {
    await deliver(w, quote, method);
  } catch (failure) {
    logFailure('Delivery')(failure);
    if (failure instanceof UnconfirmedSendingError) toast(failure.message);
    else toastError(t('quickAdd.quoteSavedDraftBody'));
    w.props.onSuccess();
  }
}

async function deliver(w: Wizard, quote: QuoteWithParties, method: QuoteDeliveryMethod): Promise<void> {
  if (method === 'update_only' && w.props.onQuoteDraftReady) {
    await w.props.onQuoteDraftReady(quote.id);
    return;
  }

  showStatus(w, 'quickAdd.generatingLinks');
  await generateLinks(quote.id).catch(logFailure('Generating links'));
  const savedOnly = method === 'update_only' || method === 'download_pdf';
  const sending = savedOnly ? null : await sendQuote(w, quote, method);

  const pdf = method === 'download_pdf' ? buildPdfInvoiceUrl(quote.shareToken, getRegionalUrl()) : null;
  const pdfUrl = pdf ?? buildInvoiceViewUrl(quote.shareToken);
  w.store.set({ quoteStage: 'done', quoteResult: { pdfUrl, sending, downloaded: false } });
  if (!pdf) return;
  await openInvoicePdf(pdf).then(
    () => w.store.set({ quoteResult: { pdfUrl, sending, downloaded: true } }),
    () => w.store.set({ bannerNotice: t('quickAdd.pdfOpenFailed') }),
  );
}

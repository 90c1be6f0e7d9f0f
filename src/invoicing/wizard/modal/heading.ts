import { t } from '@/i18n/messages';
import { jobDisplayAddress } from '@/jobs/place';
import type { InvoiceWizard } from './useInvoiceWizard';

function linesTitle({ state, props, mode, isQuote }: InvoiceWizard): string {
  if (state.appendTarget) {
    const number = state.appendTarget.invoiceNumber;
    return number
      ? t('invoiceWizard.addToInvoiceNumbered', { number })
      : t('invoiceWizard.addToInvoiceGeneric');
  }
  if (props.job?.invoice_id) return t(isQuote ? 'quotes.editQuote' : 'invoiceWizard.editInvoiceTitle');
  if (mode === 'charge') return t('invoiceWizard.chargeClientTitle');
  return t(isQuote ? 'invoiceWizard.newQuoteTitle' : 'invoices.newInvoice');
}

function stepTitle(wizard: InvoiceWizard): string {
  const { state, mode, isQuote } = wizard;
  if (state.appendAlreadyDone) return t('invoiceWizard.alreadyAddedTitle');
  if (state.step === 'lineItems') return linesTitle(wizard);
  if (state.step === 'processing') return t('jobCard.status.processing');
  if (state.step === 'done') return '';
  if (mode === 'resend') return t(isQuote ? 'invoiceWizard.resendQuoteTitle' : 'invoices.sheet.resend');
  if (state.step === 'delivery') return t('common.send');
  return t(isQuote ? 'term.quote' : 'term.invoice');
}

/** The document is on screen, and can still be edited. */
export const isStillEditable = ({ state }: InvoiceWizard): boolean =>
  state.dataReady && !state.appendAlreadyDone && state.step !== 'processing' && state.step !== 'done';

/** While a document is being edited, the header says whose it is. */
export function heading(wizard: InvoiceWizard): { title: string; subtitle?: string } {
  const { activeJob, client } = wizard;
  const name = client?.name?.trim();
  if (!activeJob || !name || !isStillEditable(wizard)) return { title: stepTitle(wizard) };
  const address = activeJob.work_at || jobDisplayAddress(activeJob, client?.address_text).trim();
  return { title: name, subtitle: [stepTitle(wizard), address].filter(Boolean).join(' · ') };
}

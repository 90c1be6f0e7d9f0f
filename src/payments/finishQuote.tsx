import { useState } from 'react';
import { toastError } from '@/core/dialogs';
import { useOneAtATime } from '@/app/ui/useOneAtATime';
import { getCachedBusinessId } from '@/core/identity';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { getInvoiceViewUrl, openInvoiceLink } from '@/app/site/invoiceLinks';
import { canBookQuote, canEditQuote, quoteToWizardJob } from '@/invoicing/quoteRules';
import { InvoiceWizardModal } from '@/invoicing/wizard/InvoiceWizardModal';
import { fetchListedQuote, type ListedQuote } from './quotes/list/quoteListData';

/** Opens the quote of a site visit, to be priced and sent. `element` is the wizard, for the screen to draw. */
export function useFinishQuote(onSent?: () => unknown) {
  useLanguage();
  const [quote, setQuote] = useState<ListedQuote | null>(null);

  const open = useOneAtATime(async (quoteId: string) => {
    const businessId = getCachedBusinessId();
    if (!businessId) return;
    try {
      const found = await fetchListedQuote(businessId, quoteId);
      if (found && canEditQuote(found)) setQuote(found);
      // The client has accepted it.
      else if (found && canBookQuote(found)) openInvoiceLink(getInvoiceViewUrl(found));
      else toastError(t('siteVisit.quoteGone'));
    } catch {
      toastError(t('siteVisit.quoteLoadFailed'));
    }
  });

  const job = quote && quoteToWizardJob(quote, quote.clients);
  const element = (
    <InvoiceWizardModal
      visible={!!job}
      isQuote
      mode="send"
      job={job}
      onClose={() => setQuote(null)}
      onInvoiceSent={() => {
        setQuote(null);
        onSent?.();
      }}
    />
  );
  return { open, element };
}

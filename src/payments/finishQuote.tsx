import { useState } from 'react';
import { toastError } from '@/core/dialogs';
import { useOneAtATime } from '@/app/ui/useOneAtATime';
import { getCachedBusinessId } from '@/core/identity';
import { dataOf } from '@/core/net';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { canEditQuote, quoteToWizardJob } from '@/invoicing/quoteRules';
import { InvoiceWizardModal } from '@/invoicing/wizard/InvoiceWizardModal';
import { readQuote } from './quotes/quoteRows';

const fetchQuote = (businessId: string, quoteId: string) =>
  dataOf(readQuote(quoteId, businessId, '*, clients(*)'));

/** Opens the quote of a site visit, to be priced and sent. `element` is the wizard, for the screen to draw. */
export function useFinishQuote(onSent?: () => unknown) {
  useLanguage();
  const [quote, setQuote] = useState<Awaited<ReturnType<typeof fetchQuote>>>(null);

  const open = useOneAtATime(async (quoteId: string) => {
    const businessId = getCachedBusinessId();
    if (!businessId) return;
    try {
      const found = await fetchQuote(businessId, quoteId);
      if (found && canEditQuote(found)) setQuote(found);
      else toastError(t('siteVisit.quoteGone'));
    } catch {
      toastError(t('siteVisit.quoteLoadFailed'));
    }
  });

  const job = quote && quoteToWizardJob(quote, quote.clients);
  const element = job && (
    <InvoiceWizardModal
      visible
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

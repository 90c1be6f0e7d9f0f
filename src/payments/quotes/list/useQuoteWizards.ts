import { useRef, useState } from 'react';
import { currentBusinessId } from '@/core/identity';
import type { QuickAddProps } from '@/booking/types';
import { t } from '@/i18n/messages';
import { quoteToWizardJob } from '@/invoicing/quoteRules';
import type { InvoiceWizardProps } from '@/invoicing/wizard/modal/types';
import { fetchListedQuote, type ListedQuote } from './quoteListData';

/** New quotes are written in the booking wizard. The invoice wizard sends them, and edits existing ones. */
export function useQuoteWizards(reload: () => Promise<void>) {
  const businessId = currentBusinessId();
  const [isWriting, setIsWriting] = useState(false);
  /** A new object each time that the booking wizard opens. Null while it is closed. */
  const writing = useRef<object | null>(null);
  const [opened, setOpened] = useState<{ quote: ListedQuote; atReview: boolean }>();
  /** A send stopped part-way, so the list must be reloaded when the wizard closes. */
  const isListStale = useRef(false);

  function showBookingWizard(isShown: boolean): void {
    writing.current = isShown ? {} : null;
    setIsWriting(isShown);
  }

  /** When this fails, the booking wizard tells the user. */
  async function handOffNewQuote(quoteId: string): Promise<void> {
    const opening = writing.current;
    if (!opening) return reload();
    const quote = await fetchListedQuote(businessId, quoteId);
    // The user may have left the wizard during the read.
    if (writing.current === opening) {
      if (!quote) throw new Error(t('quotes.couldNotLoad'));
      showBookingWizard(false);
      setOpened({ quote, atReview: true });
    }
    void reload();
  }

  const bookingWizard: QuickAddProps = {
    visible: isWriting,
    startAsQuote: true,
    onQuoteDraftReady: handOffNewQuote,
    onClose: () => showBookingWizard(false),
    onSuccess() {
      showBookingWizard(false);
      void reload();
    },
  };

  const job = opened && quoteToWizardJob(opened.quote, opened.quote.clients);
  const invoiceWizard: InvoiceWizardProps = {
    visible: !!job,
    job: job ? { ...job, status: opened.atReview ? 'completed' : 'pending' } : null,
    mode: 'send',
    isQuote: true,
    startQuoteAtReview: opened?.atReview,
    onClose() {
      setOpened(undefined);
      if (isListStale.current) void reload();
      isListStale.current = false;
    },
    onRunStopped: () => void (isListStale.current = true),
    onInvoiceSent() {
      isListStale.current = false;
      setOpened(undefined);
      void reload();
    },
  };

  return {
    bookingWizard,
    invoiceWizard,
    writeNew: () => showBookingWizard(true),
    edit: (quote: ListedQuote) => setOpened({ quote, atReview: false }),
    review: (quote: ListedQuote) => setOpened({ quote, atReview: true }),
  };
}

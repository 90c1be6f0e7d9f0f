import { useMemo, useState } from 'react';
import { useLoad } from '@/app/ui/useLoad';
import { currentBusinessId } from '@/core/identity';
import type { QuoteToBook } from '@/booking/types';
import { buildInvoiceViewUrl, openInvoiceLink } from '@/app/site/invoiceLinks';
import { quoteToWizardJob } from '@/invoicing/quoteRules';
import {
  mustSendFromWizard,
  sendQuoteByEmail,
  resendQuoteWithNewDate,
} from '@/payments/quotes/sendQuoteByEmail';
import { loadQuoteValidity } from '@/invoicing/quotes/validityData';
import { isQuoteExpired } from '@/invoicing/quotes/quoteValidity';
import type { ClientQuote } from '../data/types';
import { prepareQuoteBooking, deleteQuote, revertQuote } from './quoteActions';
import type { ActionScope } from './types';

/** The quote sheet and what its entries do. */
export function useClientQuoteActions({ client, refetch }: ActionScope, openBooking: () => void) {
  const businessId = currentBusinessId();
  const [selectedQuote, setSelectedQuote] = useState<ClientQuote | null>(null);
  const [quoteOverflowVisible, setQuoteOverflowVisible] = useState(false);
  const [editingQuote, setEditingQuote] = useState<ClientQuote | null>(null);
  const [quoteForSchedule, setQuoteForSchedule] = useState<QuoteToBook | null>(null);

  // If the validity can't be read, the sheet offers "Resend", not "Resend with a new date".
  const { data: validity } = useLoad(async () => {
    const canExpire = selectedQuote?.status === 'sent' && !selectedQuote.accepted_at;
    return canExpire ? loadQuoteValidity(selectedQuote.id, businessId) : null;
  }, [selectedQuote, businessId]);

  function handleQuoteAction(quote: ClientQuote): void {
    // A copy, so that the validity is read each time the sheet opens.
    setSelectedQuote({ ...quote });
    setQuoteOverflowVisible(true);
  }

  async function openQuoteForSchedule(quote: ClientQuote): Promise<void> {
    const booking = await prepareQuoteBooking(businessId, quote);
    if (!booking) return;
    setQuoteForSchedule(booking);
    openBooking();
  }

  /** An entry of the sheet. The page reloads when `action` returns true. */
  const entry = (action: (quote: ClientQuote) => Promise<boolean | void> | void) => async () => {
    if (!selectedQuote) return;
    setQuoteOverflowVisible(false);
    if (await action(selectedQuote)) await refetch();
  };
  const sendBy = (email: (quote: ClientQuote) => Promise<boolean>) =>
    entry((quote) => (mustSendFromWizard(quote, client) ? setEditingQuote(quote) : email(quote)));

  return {
    selectedQuote,
    selectedQuoteExpired:
      !!validity && isQuoteExpired({ ...selectedQuote, valid_until: validity.valid_until }),
    quoteOverflowVisible,
    setQuoteOverflowVisible,
    editingQuote,
    setEditingQuote,
    /** The invoice wizard's `job` for `editingQuote`. */
    editingQuoteJob: useMemo(
      () => editingQuote && quoteToWizardJob(editingQuote, client),
      [editingQuote, client],
    ),
    quoteForSchedule,
    setQuoteForSchedule,
    handleQuoteAction,
    openQuoteForSchedule,
    handleQuoteView: entry(({ share_token }) => openInvoiceLink(buildInvoiceViewUrl(share_token))),
    handleQuoteEdit: entry((quote) => setEditingQuote(quote)),
    handleQuoteSchedule: entry(openQuoteForSchedule),
    handleQuoteRevert: entry(({ id }) => revertQuote(businessId, id)),
    handleQuoteDelete: entry(({ id }) => deleteQuote(businessId, id)),
    // Sending a draft changes its card, so the page reloads then.
    handleQuoteResend: sendBy(async (quote) => (await sendQuoteByEmail(quote)) && quote.status === 'draft'),
    handleQuoteResendNewDate: sendBy(({ id }) =>
      resendQuoteWithNewDate({ id, valid_days: validity?.valid_days }, client?.name),
    ),
  };
}

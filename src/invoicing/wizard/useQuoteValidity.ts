import { useState } from 'react';
import { useLoad } from '@/app/ui/useLoad';
import type { ValidityField } from '../delivery/QuoteValidityChips';
import { getCachedBusinessId } from '@/core/identity';
import { businessDefaultValidDays, loadQuoteValidity } from '../quotes/validityData';
import {
  initialValidityChoice,
  type QuoteValidity,
  type QuoteValidityChoice,
  resendValidDays,
  validityColumns,
  wouldArriveExpired,
} from '../quotes/quoteValidity';

interface Start {
  choice: QuoteValidityChoice;
  keepDay: string | null;
}

/** Null for a quote that is gone or accepted: its validity can't be chosen. */
async function loadStart(quoteId: string): Promise<Start | null> {
  const businessId = getCachedBusinessId();
  if (!businessId) return null;
  const [quote, usualDays] = await Promise.all([
    loadQuoteValidity(quoteId, businessId),
    businessDefaultValidDays(businessId),
  ]);
  if (!quote || quote.accepted_at) return null;
  const choice = wouldArriveExpired(quote)
    ? resendValidDays(quote, usualDays)
    : initialValidityChoice(quote, usualDays);
  return { choice, keepDay: quote.valid_until };
}

interface QuoteValidityState {
  /** Null until the quote is read, and for an accepted one: the wizard then offers no choice. */
  validity: ValidityField | null;
  /** What the wizard writes with the quote. Null leaves its expiry as it is. */
  columns: () => QuoteValidity | null;
}

/** The choice of how long a saved quote is valid. */
export function useQuoteValidity(
  visible: boolean,
  isQuote: boolean,
  invoiceId?: string | null,
): QuoteValidityState {
  const quoteId = visible && isQuote ? invoiceId : null;
  const { data: start } = useLoad(async () => (quoteId ? loadStart(quoteId) : null), [quoteId]);
  // The choice is kept with its `start`, so it is dropped when the wizard opens again.
  const [picked, setPicked] = useState<{ start: Start; choice: QuoteValidityChoice }>();

  if (!start) return { validity: null, columns: () => null };
  const value = picked?.start === start ? picked.choice : start.choice;
  return {
    validity: { value, keepDay: start.keepDay, onChange: (choice) => setPicked({ start, choice }) },
    columns: () => validityColumns(value),
  };
}

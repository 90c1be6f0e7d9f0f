import { useState } from 'react';
import { useLoad } from '@/app/ui/useLoad';
import { getCachedBusinessId } from '@/core/identity';
import { isQuoteExpired } from '@/invoicing/quotes/quoteValidity';
import { loadQuoteValidity } from '@/invoicing/quotes/validityData';
import type { SeasonalAgreement } from '../../../types';

export type OfferValidity = ReturnType<typeof useOfferValidity>;

/** Until when the client can accept an offer. An offer whose last day can't be read counts as open. */
export function useOfferValidity({ quoteId, stage, acceptedAt }: SeasonalAgreement) {
  const businessId = getCachedBusinessId();
  const { data } = useLoad(
    async () =>
      stage === 'sent' && quoteId && businessId ? await loadQuoteValidity(quoteId, businessId) : null,
    [businessId, quoteId, stage],
  );
  const [newLastDay, setNewLastDay] = useState<string>();
  const lastDay = data ? (newLastDay ?? data.valid_until) : null;
  return {
    lastDay,
    validDays: data?.valid_days ?? null,
    isExpired: isQuoteExpired({ status: 'sent', accepted_at: acceptedAt, valid_until: lastDay }),
    /** Call after giving the offer a new last day. */
    setNewLastDay,
  };
}

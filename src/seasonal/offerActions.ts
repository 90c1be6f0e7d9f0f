import type { QuoteToBook } from '@/booking/types';
import type { TextKey } from '@/i18n/messages';
import type { SeasonalAgreement } from './types';

export type OfferActionResult<Value> = { ok: true; value: Value } | { ok: false; messageKey: TextKey };

/** What the booking wizard opens with for an agreement's first visit. Refuses for now: none are loaded yet. */
export const prepareFirstVisit = async (
  _agreement: SeasonalAgreement,
): Promise<OfferActionResult<QuoteToBook>> => ({
  ok: false,
  messageKey: 'client.quoteNeedsReview',
});

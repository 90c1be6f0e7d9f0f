import { getBusinessToday, getIsoDateInTz, isIsoDay } from '@/app/businessDay';
import { getCachedCountry, getCachedTzid } from '@/core/identity';
import { mileageTz } from '@/utils/mileage/zone';

interface Quote {
  status?: string | null;
  accepted_at?: string | null;
  /** The last day on which the client can accept it. */
  valid_until?: string | null;
}

/** So many days from the sending on, no expiry, or the last day that the quote already has. */
export type QuoteValidityChoice = number | 'none' | 'keep';

/** The day that a stored text begins with. */
export function normalizeValidUntil(stored: unknown): string | null {
  const day = typeof stored === 'string' ? stored.slice(0, 10) : null;
  return isIsoDay(day) ? day : null;
}

export function quoteBusinessToday(): string {
  const zone = mileageTz(getCachedTzid(), getCachedCountry());
  return zone ? getIsoDateInTz(zone, new Date()) : getBusinessToday();
}

/** Only a quote that waits for its answer expires, and it holds through the whole of its last day. */
export function isQuoteExpired(quote: Quote, today = quoteBusinessToday()): boolean {
  const lastDay = normalizeValidUntil(quote.valid_until);
  return !!lastDay && quote.status === 'sent' && !quote.accepted_at && today > lastDay;
}

import { getBusinessDateOffset, getBusinessToday, getIsoDateInTz, isIsoDay } from '@/core/businessDay';
import { getCachedCountry, getCachedTzid } from '@/core/identity';
import type { InvoiceStatus } from '@/core/states';
import { shortDay } from '@/i18n/dates';
import { isExpiredOn } from '../../../supabase/functions/_shared/invoices/quoteExpiry';
import { mileageTz } from '../../../supabase/functions/_shared/zone';

interface Quote {
  status?: InvoiceStatus | null;
  accepted_at?: string | null;
  /** The last day on which the client can accept it. */
  valid_until?: string | null;
  valid_days?: number | null;
}

/** Both are null until the validity is set. */
export interface QuoteValidity {
  valid_until: string | null;
  valid_days: number | null;
}

export const QUOTE_VALID_DAY_OPTIONS = [7, 14, 30] as const;
/** The `valid_days` of a quote that never expires. */
const NO_EXPIRY_VALID_DAYS = 0;
const MOST_VALID_DAYS = 365;

/** A number of days, no expiry, or the last day that the quote already has. */
export type QuoteValidityChoice = number | 'none' | 'keep';

export function normalizeValidUntil(stored: unknown): string | null {
  const day = typeof stored === 'string' ? stored.slice(0, 10) : null;
  return isIsoDay(day) ? day : null;
}

export function quoteBusinessToday(): string {
  const zone = mileageTz(getCachedTzid(), getCachedCountry());
  return zone ? getIsoDateInTz(zone, new Date()) : getBusinessToday();
}

export const isQuoteExpired = (quote: Quote, today = quoteBusinessToday()): boolean =>
  isExpiredOn({ ...quote, valid_until: normalizeValidUntil(quote.valid_until) }, today);

export function normalizeValidDays(stored: unknown): number | null {
  const days = typeof stored === 'number' || typeof stored === 'string' ? Number(stored) : NaN;
  return Number.isInteger(days) && days >= 1 && days <= MOST_VALID_DAYS ? days : null;
}

export const validUntilFor = (days: number, today: string): string =>
  isIsoDay(today) ? getBusinessDateOffset(today, days) : today;

/** A quote that went out without a last day stays without one, whatever the business's default. */
export function initialValidityChoice(
  quote: Quote | null | undefined,
  businessDefault: unknown,
): QuoteValidityChoice {
  if (normalizeValidUntil(quote?.valid_until)) return 'keep';
  if (quote?.valid_days === NO_EXPIRY_VALID_DAYS || quote?.status === 'sent') return 'none';
  return normalizeValidDays(businessDefault) ?? 'none';
}

/** Null when there is nothing to write. */
export function validityColumns(
  choice: QuoteValidityChoice,
  today = quoteBusinessToday(),
): QuoteValidity | null {
  if (choice === 'keep') return null;
  const days = normalizeValidDays(choice);
  return { valid_until: days ? validUntilFor(days, today) : null, valid_days: days ?? NO_EXPIRY_VALID_DAYS };
}

const isValidityChosen = (quote?: Quote | null): boolean =>
  !!normalizeValidUntil(quote?.valid_until) || quote?.valid_days === NO_EXPIRY_VALID_DAYS;

/** Whether the quote would be expired when it is sent: a draft may have waited past its last day. */
export const wouldArriveExpired = (quote: Quote, today = quoteBusinessToday()): boolean =>
  isQuoteExpired({ ...quote, status: 'sent' }, today);

/** Whether a draft still needs a last day: nothing was chosen, or the chosen day has passed. */
export const needsLastDay = (quote: Quote, today = quoteBusinessToday()): boolean =>
  quote.status === 'draft' &&
  !quote.accepted_at &&
  (!isValidityChosen(quote) || wouldArriveExpired(quote, today));

/** What to write just before a quote's first send. Null when there is nothing to write. */
export function draftSendValidityColumns(
  quote: Quote,
  businessDefault: unknown,
  today = quoteBusinessToday(),
): QuoteValidity | null {
  if (!needsLastDay(quote, today)) return null;
  const days = wouldArriveExpired(quote, today)
    ? resendValidDays(quote, businessDefault)
    : normalizeValidDays(businessDefault);
  return days ? validityColumns(days, today) : null;
}

const RESEND_FALLBACK_VALID_DAYS = 14;

/** For how many days an expired quote is valid once it is sent. */
export const resendValidDays = (quote: Quote, businessDefault: unknown): number =>
  normalizeValidDays(quote.valid_days) ?? normalizeValidDays(businessDefault) ?? RESEND_FALLBACK_VALID_DAYS;

/** A day such as "Thu 10 Apr", with the year if it isn't the current one. */
export function formatQuoteDay(text: string, locale: string, today = quoteBusinessToday()): string {
  const day = normalizeValidUntil(text);
  if (!day) return text;
  const words = shortDay(day, locale);
  const year = day.slice(0, 4);
  return today.startsWith(year) ? words : `${words} ${year}`;
}

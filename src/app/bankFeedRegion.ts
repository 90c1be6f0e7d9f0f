import { getRegion } from '@/core/backend/state';
import { getCachedCountry } from '@/core/identity';
import type { Language } from '@/i18n/messages';

/** The country of the business's bank feeds, or null if it has none. */
export function bankFeedCountry(): 'AU' | 'US' | null {
  const region = getRegion();
  if (region === 'US') return 'US';
  return region === 'AU' && getCachedCountry() === 'AU' ? 'AU' : null;
}

export const isAuBankFeeds = (): boolean => bankFeedCountry() === 'AU';

/** The edge function that serves the feed. */
export const bankFeedFunction = () => (isAuBankFeeds() ? 'bank-feed-au' : 'bank-feed-link');

const bankFeedCurrency = () => (isAuBankFeeds() ? 'AUD' : 'USD');

/** The currency of a bank transaction or an invoice. An unreadable code becomes "XXX", which means no currency. */
export function bankFeedRowCurrency(code?: string | null): string {
  if (!code) return bankFeedCurrency();
  const currency = code.trim().toUpperCase();
  return /^[A-Z]{3}$/.test(currency) ? currency : 'XXX';
}

export function bankFeedMoneyLocale(language: Language): string {
  if (language === 'es') return isAuBankFeeds() ? 'es-419' : 'es-US';
  return isAuBankFeeds() ? 'en-AU' : 'en-US';
}

/** The country whose date format the feed uses. */
export const bankFeedDateCountry = (): 'AU' | 'US' => (isAuBankFeeds() ? 'AU' : 'US');

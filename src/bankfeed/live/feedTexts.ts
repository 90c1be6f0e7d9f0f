import { fromCents } from '@/core/money';
import { briefDay } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';
import { getLanguage, t } from '@/i18n/messages';
import { bankFeedDateCountry, bankFeedMoneyLocale, bankFeedRowCurrency } from '@/app/bankFeedRegion';
import type { FeedInvoice } from '../types';

/** "$95.00", in the form of the feed's country. `code` is the currency of the line or the invoice. */
export function feedMoney(cents: number, code?: string | null): string {
  const currency = bankFeedRowCurrency(code);
  return fromCents(cents).toLocaleString(bankFeedMoneyLocale(getLanguage()), {
    style: 'currency',
    currency,
    // By default, Spanish would write an Australian business's dollars as "AUD 95.00". Other screens write "$95.00".
    currencyDisplay: currency === bankFeedRowCurrency() ? 'narrowSymbol' : 'symbol',
  });
}

/** "10 Apr" or "Apr 10", as the feed's country writes it. Without a day, the line is pending. */
export const feedDate = (day: string | null): string =>
  day ? briefDay(day, getDateLocale(bankFeedDateCountry())) : t('bankFeed.pending');

/** "#601 · Kim Hale" */
export const invoiceNumberAndClient = ({
  number,
  clientName,
}: Pick<FeedInvoice, 'number' | 'clientName'>): string =>
  t('bankFeed.invoiceLine', { number: number ?? '—', client: clientName });

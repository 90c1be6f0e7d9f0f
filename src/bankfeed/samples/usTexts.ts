import { Temporal } from 'temporal-polyfill';
import { fromCents } from '@/core/money';
import { briefDay } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';
import { getLanguage, t } from '@/i18n/messages';

// The walkthrough plays in the United States, wherever the business is.

const isSpanish = () => getLanguage() === 'es';

/** "$95.00" */
export const usMoney = (cents: number): string =>
  fromCents(cents).toLocaleString(isSpanish() ? 'es-US' : 'en-US', { style: 'currency', currency: 'USD' });

/** "Sep 20" */
export const usDate = (day: string | null): string =>
  day ? briefDay(day, getDateLocale('US')) : t('bankFeed.pending');

/** "Checked last night, 9:14 pm" */
export function checkedText(checkedAt: string, zone: string): string {
  const time = Temporal.Instant.from(checkedAt).toLocaleString(isSpanish() ? 'es-419' : 'en-US', {
    timeZone: zone,
    hour: 'numeric',
    minute: '2-digit',
    hour12: true,
  });
  return t('bankFeed.bankChecked', { when: `${t('bankFeed.lastNight')}, ${time.toLowerCase()}` });
}

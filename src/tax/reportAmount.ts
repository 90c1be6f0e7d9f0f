import { round2Money } from '@/core/money';
import { getCurrencySymbol } from '@/i18n/tax';
import type { ReportProfile } from './types';

/** "$1,234.50" in the business's currency, and "$-12.50" below 0 */
export const reportAmount = (
  amount: number,
  { country, cfg }: Pick<ReportProfile, 'country' | 'cfg'>,
): string =>
  getCurrencySymbol(country) +
  round2Money(amount).toLocaleString(cfg.currencyLocale, { minimumFractionDigits: 2 });

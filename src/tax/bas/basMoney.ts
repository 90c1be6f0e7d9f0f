import { getCurrencySymbol, getTaxConfig } from '@/i18n/tax';

const amountText = (amount: number, digits: number): string => {
  const { currencyLocale } = getTaxConfig('AU');
  const figure = Math.abs(amount).toLocaleString(currencyLocale, {
    minimumFractionDigits: digits,
    maximumFractionDigits: digits,
  });
  return (amount < 0 ? '-' : '') + getCurrencySymbol('AU') + figure;
};

/** "$1,234", and "-$12" below 0 */
export const wholeDollars = (amount: number): string => amountText(amount, 0);

/** "$1,234.50" */
export const exactDollars = (amount: number): string => amountText(amount, 2);

import { getCachedCountry } from '@/core/identity';
import { getCurrencySymbol } from '@/i18n/tax';
import { moneyText } from './money';

// Amounts in the currency of the business.

const withSymbol = (figure: string | number): string => getCurrencySymbol(getCachedCountry()) + figure;

/** "$40", but "$12.50" */
export const amountText = (amount: unknown): string => withSymbol(moneyText(amount));

/** "$150" for 149.50 */
export const wholeAmount = (amount: number): string => withSymbol(Math.round(amount));

/** "$40.00" */
export const amountWithCents = (amount: number): string => withSymbol(amount.toFixed(2));

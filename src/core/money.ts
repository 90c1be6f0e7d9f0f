import { getCurrencySymbol } from '@/i18n/tax';
import {
  fromCents,
  readNumber,
  round2Money,
  toCents,
  twoDecimals,
} from '../../supabase/functions/_shared/money';
import { getCachedCountry } from './identity';

// Rounding, reading and writing of money. Amounts are in dollars, pounds or euros, unless their name says cents.

export { fromCents, readNumber, round2Money, toCents, twoDecimals };

/** An amount from a row: a number, or a text that begins with one. Anything else is 0. */
export function readStoredAmount(amount: unknown): number {
  const number = typeof amount === 'string' ? Number.parseFloat(amount) : amount;
  return typeof number === 'number' && Number.isFinite(number) ? number : 0;
}

/**
 * Returns a typed number with a point for its decimals, as some keypads have only a comma: "2,5" becomes "2.5", and
 * "1.250,50" becomes "1250.50". A comma before three digits separates the thousands, except in "0,085".
 */
export const withDecimalPoint = (typed: string): string =>
  typed.replace(/\.(?=[\d.]*,\d{1,2}$)/g, '').replace(/^(0?),(?=\d)|,(?=\d{1,2}$)/, '$1.');

/** A typed number in Latin digits. The keypads of phones in Arabic or Persian have others. */
export const withLatinDigits = (typed: string): string =>
  typed.replace(/[٠-٩۰-۹]/g, (digit) => String(digit.charCodeAt(0) % 16)).replaceAll('٫', '.');

/** A price or quantity as typed. It can't be below 0, and what can't be read is 0. */
export const readTyped = (typed: string): number => readNumber(withDecimalPoint(typed).replaceAll('-', ''));

export const currencySymbol = (): string => getCurrencySymbol(getCachedCountry());

/** An amount as it is typed into a field: "40", but "1250.50". */
export function moneyText(amount: unknown): string {
  const rounded = round2Money(readStoredAmount(amount));
  return Number.isInteger(rounded) ? String(rounded) : twoDecimals(rounded);
}

/** "1,250.50" of "1250.50" */
const grouped = (figure: string): string => figure.replace(/\B(?=(\d{3})+(?!\d))/g, ',');

/** "$40", but "$1,250.50" */
export const amountText = (amount: unknown, symbol = currencySymbol()): string =>
  symbol + grouped(moneyText(amount));

/** "$1,150" for 1149.50 */
export const wholeAmount = (amount: number, symbol = currencySymbol()): string =>
  symbol + grouped(String(Math.round(amount)));

/** "$1,040.00" */
export const amountWithCents = (amount: number, symbol = currencySymbol()): string =>
  symbol + grouped(twoDecimals(amount));

/** "$1,200" or "$10.50", from an amount in cents */
export const money = (cents: number, symbol = currencySymbol()): string =>
  amountText(fromCents(Math.round(cents)), symbol);

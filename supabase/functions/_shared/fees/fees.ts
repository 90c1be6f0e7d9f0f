import { fromCents, round2Money } from '../money.ts';
import { COUNTRIES, type Country } from '../country.ts';
import { isOneOf } from '../states.ts';
import { type CountryCode, isAustralia } from './surcharge.ts';

// What a card or bank-debit payment costs. The app previews with these rules, and the server charges by them.

/** The card processor's name of a payment method type. Anything that is no bank debit counts as a card. */
type Method = string | null | undefined;

interface RegionFees {
  card_percent: number;
  bank_percent: number;
  fixed: number;
  /** The fixed part for small amounts. */
  hv_fixed: number;
  /**
   * The most that a bank debit's percentage can cost. Australian businesses have `AU_BANK_CEILING` instead, so the
   * value for AU only counts if the country is unknown.
   */
  bank_cap: number;
}

const FEES: Record<Country, RegionFees> = {
  AU: { card_percent: 0.017, bank_percent: 0.01, fixed: 1.3, hv_fixed: 0.8, bank_cap: 19.95 },
  US: { card_percent: 0.029, bank_percent: 0.008, fixed: 1, hv_fixed: 1, bank_cap: 5 },
  NZ: { card_percent: 0.027, bank_percent: 0.01, fixed: 1, hv_fixed: 1, bank_cap: 3.5 },
  GB: { card_percent: 0.015, bank_percent: 0.01, fixed: 1, hv_fixed: 1, bank_cap: 2 },
  CA: { card_percent: 0.029, bank_percent: 0.01, fixed: 1, hv_fixed: 1, bank_cap: 5 },
};
export const DEBIT_METHODS = [
  'payto',
  'au_becs_debit',
  'us_bank_account',
  'acss_debit',
  'bacs_debit',
] as const;

const AU_BANK_TAVREL_MARGIN_CENTS = 50;
const AU_BANK_CEILING = 3.5;
const PROCESSOR_FIXED = 0.3;
const WAIVED_AT_MOST = 1;
const SMALL_AMOUNTS_BELOW = 50;

const getRegionFees = (country: CountryCode): RegionFees =>
  FEES[COUNTRIES.find((known) => known === country) ?? 'AU'];

export const isBankDebit = (method: Method): boolean => isOneOf(DEBIT_METHODS, method);

/** The method that an invoice's fee assumes: with cards switched off, Australian clients pay from their bank. */
export function previewFeeBrand(
  cardsOff: boolean | null | undefined,
  country: CountryCode,
  brand?: Method,
): Method {
  return cardsOff && isAustralia(country) && !isBankDebit(brand) ? 'payto' : brand;
}

function pricing(amount: number, method: Method, country: CountryCode, waiver: boolean) {
  const row = getRegionFees(country);
  if (isBankDebit(method) && isAustralia(country)) {
    const margin = waiver ? 0 : fromCents(AU_BANK_TAVREL_MARGIN_CENTS);
    return { percent: row.bank_percent, fixed: PROCESSOR_FIXED + margin, ceiling: AU_BANK_CEILING + margin };
  }
  const usual = amount < SMALL_AMOUNTS_BELOW ? row.hv_fixed : row.fixed;
  const fixed = waiver ? Math.max(usual - WAIVED_AT_MOST, PROCESSOR_FIXED) : usual;
  return isBankDebit(method)
    ? { percent: row.bank_percent, fixed, ceiling: round2Money(row.bank_cap + fixed) }
    : { percent: row.card_percent, fixed, ceiling: Infinity };
}

export interface InvoiceFee {
  fee: number;
  clientPays: number;
  /** Below 0 if the business bears a fee that is higher than the amount. */
  operatorReceives: number;
}

/** The business bears the fee only when `passFees` is false. With `waiver`, a referral credit lowers the fee. */
export function calculateInvoiceFee(
  amount: number,
  passFees?: boolean | null,
  method?: Method,
  country?: CountryCode,
  waiver = false,
): InvoiceFee {
  if (!(amount > 0)) return { fee: 0, clientPays: 0, operatorReceives: 0 };
  const { percent, fixed, ceiling } = pricing(amount, method, country, waiver);
  const onAmount = amount * percent + fixed;
  if (passFees === false) {
    const fee = Math.min(round2Money(onAmount), ceiling);
    return { fee, clientPays: amount, operatorReceives: round2Money(amount - fee) };
  }
  // The processor takes its percentage of the added fee too.
  const fee = Math.min(round2Money(onAmount / (1 - percent)), ceiling);
  return { fee, clientPays: round2Money(amount + fee), operatorReceives: amount };
}

/** The fee that a received payment cost the business: nothing if the client paid it. */
export function calculateProcessingFee(
  received: number,
  passFees?: boolean | null,
  method?: Method,
  country?: CountryCode,
  waiver = false,
): { fee: number; net: number } {
  if (passFees !== false && received > 0) return { fee: 0, net: received };
  const { fee, operatorReceives } = calculateInvoiceFee(received, false, method, country, waiver);
  return { fee, net: operatorReceives };
}

import { amountWithCents } from '@/core/money';
import { t } from '@/i18n/messages';
import { getCurrencySymbol, getTaxConfig, taxName } from '@/i18n/tax';
import { noSurcharge } from '../../../../supabase/functions/_shared/fees/surcharge';
import type { FinancialsProfile, WizardFinancials } from '../../financials';

// An invoice's tax and fee, put into words.

/** The figures of one document, and the choices from which they came. */
export interface InvoiceFigures {
  financials: WizardFinancials;
  isTaxInclusive: boolean;
  gstFree: boolean;
  canUseStripe: boolean;
  /** The client has signed the whole price, so no fee can come on top. */
  isPriceAgreed?: boolean;
}

/** What holds for every document of the business. */
export const businessPricing = (profile: FinancialsProfile) => {
  const { country = null } = profile;
  const { hasTaxFeatures } = getTaxConfig(country);
  return {
    country,
    currencySymbol: getCurrencySymbol(country),
    isGstRegistered: !!profile.is_gst_registered,
    hasTaxFeatures,
    taxLabel: taxName(country),
    /** Each credit takes up to 1.00 off the fee of one payment. */
    referralCredits: profile.referral_fee_credits ?? 0,
    /** Online, clients can only pay by bank debit. */
    cardsOff: !!profile.card_payments_disabled && country === 'AU',
  };
};

export type Pricing = InvoiceFigures & ReturnType<typeof businessPricing>;

export const showsTax = (pricing: Pricing): boolean => pricing.isGstRegistered && pricing.hasTaxFeatures;

export const hasFee = ({ canUseStripe, financials }: Pricing): boolean => canUseStripe && financials.fee > 0;

export const canPassFee = (pricing: Pricing): boolean =>
  hasFee(pricing) && !pricing.isPriceAgreed && !noSurcharge(pricing.country);

export function taxLines(pricing: Pricing): string[] {
  if (!showsTax(pricing)) return [];
  const { gst, secondaryTax, secondaryTaxLabel } = pricing.financials;
  const of = (tax: string, amount: number) => ({
    tax,
    amount: amountWithCents(amount, pricing.currencySymbol),
  });
  const mainTax = pricing.isTaxInclusive
    ? 'invoiceWizard.includesTaxPricesInclusive'
    : 'invoiceWizard.includesTaxAddedOnTop';

  const lines = [];
  if (gst > 0) lines.push(t(mainTax, of(pricing.taxLabel, gst)));
  if (secondaryTax > 0 && secondaryTaxLabel) {
    lines.push(t('invoiceWizard.includesAmount', of(secondaryTaxLabel, secondaryTax)));
  }
  if (pricing.gstFree && gst === 0) lines.push(t('invoiceWizard.includesTaxFree', of(pricing.taxLabel, 0)));
  return lines;
}

const FEE_LINES = {
  card: { passed: 'invoiceWizard.feeMetaPassed', borne: 'invoiceWizard.feeMetaAbsorbed' },
  bank: { passed: 'invoiceWizard.feeMetaPassedBank', borne: 'invoiceWizard.feeMetaAbsorbedBank' },
} as const;

export const feeLine = ({ financials, cardsOff, currencySymbol }: Pricing): string =>
  t(FEE_LINES[cardsOff ? 'bank' : 'card'][financials.passFees ? 'passed' : 'borne'], {
    fee: amountWithCents(financials.fee, currencySymbol),
    net: amountWithCents(financials.operatorReceives, currencySymbol),
  });

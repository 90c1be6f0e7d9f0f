import { t, tPlural } from '@/i18n/messages';
import { allowsTaxFree } from '@/i18n/tax';
import type { PhotosSummary } from '@/jobs/photos/PhotosPanel';
import { hasUsableInstructions } from '../../../../../supabase/functions/_shared/invoices/instructions';
import { howToPaySummary } from '../../../howToPay/instructions';
import { isBankComplete, type PaymentRail } from '../../../howToPay/rail';
import { canPassFee, type Pricing, showsTax } from '../pricing';

export function photosSubtitle(summary: PhotosSummary | undefined): string {
  if (!summary || (summary.loading && !summary.total)) return '…';
  if (summary.failed) return t('invoicePhotos.loadFailed');
  if (summary.shared) return tPlural('invoiceWizard.photosRowShared', summary.shared);
  if (summary.total) return tPlural('invoiceWizard.photosRowNoneShared', summary.total);
  return t('invoiceWizard.photosRowNone');
}

export function paymentSummary({ stripe, bank, howToPay }: PaymentRail, cardsOff: boolean): string {
  if (isBankComplete(bank)) {
    if (!stripe) return t('invoiceWizard.payRowBank');
    return t(cardsOff ? 'invoiceWizard.payRowPaytoAndBank' : 'invoiceWizard.payRowCardAndBank');
  }
  if (hasUsableInstructions(howToPay)) return howToPaySummary(howToPay, stripe);
  if (stripe) return t(cardsOff ? 'invoiceWizard.payRowPayto' : 'invoiceWizard.payRowCard');
  return t(howToPay ? 'howToPay.rowNone' : 'invoiceWizard.payRowNone');
}

export const canBeTaxFree = (pricing: Pricing): boolean =>
  pricing.isGstRegistered && allowsTaxFree(pricing.country);

export function settingsSubtitle(pricing: Pricing, rail?: PaymentRail): string {
  const { taxLabel: tax, isTaxInclusive, financials } = pricing;
  const parts = [
    rail && paymentSummary(rail, pricing.cardsOff),
    showsTax(pricing) &&
      t(isTaxInclusive ? 'invoiceWizard.morePricesInclude' : 'invoiceWizard.moreTaxOnTop', { tax }),
    canBeTaxFree(pricing) && pricing.gstFree && t('invoiceWizard.taxFreeLabelOn', { tax }),
    canPassFee(pricing) &&
      t(financials.passFees ? 'invoiceWizard.advFeePassed' : 'invoiceWizard.advFeeAbsorbed'),
  ];
  return parts.filter(Boolean).join(' · ') || t('invoiceWizard.advancedRowDefault');
}

const PAYMENT_DETAILS = [
  /\b(zelle|venmo|paypal|cash ?app)\b/i,
  /\$[a-z]/i,
  /\b(pay|paid|paying|mail|send)\b[^.\r\n]{0,20}\b(check|cheque)s?\b/i,
  /\b(check|cheque)s?\b[^.\r\n]{0,12}\bpayable\b/i,
];

/** Whether the note seems to replace payment instructions. */
export const noteReplacesInstructions = (note: string, rail?: PaymentRail): boolean =>
  !!rail?.howToPay &&
  !hasUsableInstructions(rail.howToPay) &&
  PAYMENT_DETAILS.some((pattern) => pattern.test(note));

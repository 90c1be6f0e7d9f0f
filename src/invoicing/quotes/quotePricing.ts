import type { Database } from '@/core/database';
import { allowsTaxFree, getTaxConfig } from '@/i18n/tax';
import { computeWizardFinancials, type FinancialsProfile } from '../financials';
import { linesToInvoiceItems } from '../lines/invoiceLines';
import { isMeaningful, type LineItem, sumLines } from '../lines/lineItems';

type Tables = Database['public']['Tables'];

/** What decides the tax of a quote. */
export interface TaxParties {
  profile: FinancialsProfile;
  client: Partial<Pick<Tables['clients']['Row'], 'gst_free' | 'custom_tax_rate'>>;
}

/** The money columns of a quote. Without `includesTax`, the country decides whether the price includes tax. */
export function quoteAmounts(price: number, { profile, client }: TaxParties, includesTax?: boolean) {
  const { total, gst, subtotal, secondaryTax, secondaryTaxLabel } = computeWizardFinancials({
    items: [{ price }],
    profile,
    clientTaxRate: client.custom_tax_rate,
    isTaxInclusive: includesTax ?? getTaxConfig(profile.country).taxInclusiveDefault,
    gstFree: !!client.gst_free && allowsTaxFree(profile.country),
    passFees: false,
    isQuote: true,
  });
  return {
    total_amount: total,
    gst_amount: gst,
    net_amount: subtotal,
    ...(secondaryTax > 0 && { secondary_tax_amount: secondaryTax, secondary_tax_label: secondaryTaxLabel }),
  };
}

export const plainQuote = (serviceName: string, lines: readonly LineItem[], parties: TaxParties) => ({
  items: linesToInvoiceItems(lines.filter(isMeaningful)).map((item) => ({
    ...item,
    description: item.description || serviceName,
    price: Number(item.price) || 0,
  })),
  quote_meta: null,
  ...quoteAmounts(sumLines(lines), parties),
});

import type { Database } from '@/core/database';
import { allowsTaxFree, getTaxConfig } from '@/i18n/tax';
import { linesToInvoiceItems } from '@/invoicing/lines/invoiceLines';
import { type LineItem, sumLines } from '@/invoicing/lines/lineItems';
import { splitTax } from '@/payments/taxSplit';

type Tables = Database['public']['Tables'];

/** What decides the tax of a quote. */
export interface TaxParties {
  profile: Pick<Tables['profiles']['Row'], 'country' | 'is_gst_registered' | 'custom_tax_rate'>;
  client: Pick<Tables['clients']['Row'], 'gst_free' | 'custom_tax_rate'>;
}

/** The money columns of a quote. Whether the price holds its tax follows the country, unless it is said. */
export function quoteAmounts(price: number, { profile, client }: TaxParties, includesTax?: boolean) {
  const isExempt = client.gst_free && allowsTaxFree(profile.country);
  const config = getTaxConfig(profile.country, client.custom_tax_rate ?? profile.custom_tax_rate);
  const rate = profile.is_gst_registered && !isExempt ? config.taxRate : 0;
  const { total, gst, subtotal } = splitTax(price, rate, 0, includesTax ?? config.taxInclusiveDefault);
  return { total_amount: total, gst_amount: gst, net_amount: subtotal };
}

export const plainQuote = (serviceName: string, lines: readonly LineItem[], parties: TaxParties) => ({
  items: linesToInvoiceItems(lines).map((item) => ({
    ...item,
    description: item.description || serviceName,
    price: Number(item.price) || 0,
  })),
  quote_meta: null,
  ...quoteAmounts(sumLines(lines), parties),
});

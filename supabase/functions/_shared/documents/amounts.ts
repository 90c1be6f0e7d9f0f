import { invoiceTextAmount } from '../invoices/amountAsked.ts';
import { takesOnlinePayments } from '../invoices/capability.ts';
import { readNumber, round2Money, toCents } from '../money.ts';
import { getTaxConfig } from '../tax.ts';
import type { Business, DocumentRecords, Invoice } from './records.ts';
import type { DocumentLine, Entry } from './wire.ts';
import { present, trimmed, type Formatters } from './formatters.ts';

const UNITS = new Map<unknown, string>([
  ['H', 'hour'],
  ['D', 'day'],
  ['WK', 'week'],
  ['visit', 'visit'],
]);

export function linesOf(items: unknown, { money }: Formatters): DocumentLine[] {
  return (Array.isArray(items) ? items : []).map((stored) => {
    const item: Record<string, unknown> = Object(stored);
    const quantity = readNumber(item.quantity);
    const unit = UNITS.get(item.unit);
    const howMany = unit ? `${quantity} ${unit}${quantity === 1 ? '' : 's'}` : quantity;
    return {
      description: trimmed(item.description) || 'Service',
      detail: present([
        quantity > 0 && item.unit_price != null && `${howMany} × ${money(readNumber(item.unit_price))}`,
        trimmed(item.support_code) && `Item ${trimmed(item.support_code)}`,
      ]).join(' · '),
      amount: money(readNumber(item.price ?? item.total)),
    };
  });
}

type Total = 'total_amount' | 'net_amount' | 'fees_passed' | 'paid_at' | 'stripe_payment_intent_id';

/**
 * What the client pays: the invoice's total. While it is open, the card fee is left out if the business takes no cards.
 */
export function totalOf(invoice: Pick<Invoice, Total>, business: Business): number {
  const isOpen = !invoice.paid_at && !invoice.stripe_payment_intent_id;
  return invoiceTextAmount(invoice, isOpen && !takesOnlinePayments(business));
}

/** Uses the row's own figures, and never adds up the lines. */
export function totalsOf(
  records: DocumentRecords,
  { money }: Formatters,
): { breakdown: Entry[]; total: Entry } {
  const { invoice, business } = records;
  const total = totalOf(invoice, business);
  const withoutFee = invoiceTextAmount(invoice, true);
  const fee = round2Money(total - withoutFee);
  const tax = invoice.gst_amount;
  const secondTax = invoice.secondary_tax_amount ?? 0;
  const beforeTax = withoutFee - tax - secondTax;
  const { taxLabel } = getTaxConfig(business.country);
  const isTaxed = tax > 0 || secondTax > 0;
  return {
    breakdown: present([
      (isTaxed || fee > 0) && {
        label: isTaxed ? 'Subtotal before tax' : 'Subtotal',
        value: money(beforeTax),
      },
      tax > 0 && { label: taxLabel + rateText(records, beforeTax), value: money(tax) },
      secondTax > 0 && {
        label: trimmed(invoice.secondary_tax_label) || 'Other tax',
        value: money(secondTax),
      },
      !isTaxed &&
        invoice.gst_free &&
        business.is_gst_registered && { label: `${taxLabel}-free`, value: money(0) },
      fee > 0 && { label: 'Processing fee', value: money(fee) },
    ]),
    total: { label: 'Total', value: money(total) },
  };
}

/** The row has no tax rate. Today's rate may be another one, so it is shown only if it gives the row's tax. */
function rateText({ invoice, business, client }: DocumentRecords, beforeTax: number): string {
  const { taxRate } = getTaxConfig(business.country, client?.custom_tax_rate ?? business.custom_tax_rate);
  const fits = Math.abs(toCents(beforeTax * taxRate) - toCents(invoice.gst_amount)) <= 1;
  return fits ? ` (${Number((taxRate * 100).toFixed(4))}%)` : '';
}

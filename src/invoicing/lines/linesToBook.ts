import type { Row } from '@/core/database';
import { round2Money } from '@/core/money';
import { getTaxConfig } from '@/i18n/tax';
import { type InvoiceItem, invoiceItemsToLineItems } from './invoiceLines';
import { effQty, type LineItem, sumLines } from './lineItems';

export type QuotedWork = { items?: unknown } & Partial<Pick<Row<'invoices'>, 'total_amount' | 'net_amount'>>;

/** A line of a quote or an invoice whose work is to be booked. */
export type PricedLine = Pick<
  InvoiceItem,
  'description' | 'price' | 'quantity' | 'unit' | 'unit_price' | 'support_code'
>;

export const toPricedLine = ({
  description,
  amount,
  qty,
  rate,
  unit,
  support_code,
}: LineItem): PricedLine => ({
  description,
  price: amount,
  ...(qty && {
    quantity: qty,
    unit: unit ?? 'EA',
    unit_price: rate,
    ...(support_code && { support_code }),
  }),
});

/**
 * A quote's lines, priced so that the visit's invoice comes to the total that the client accepted. The quote may treat
 * tax differently from the invoice.
 */
export function linesToBook({ items, total_amount, net_amount }: QuotedWork, country?: string | null) {
  const lines = invoiceItemsToLineItems(items);
  const quoted = sumLines(lines);
  const agreed = getTaxConfig(country).taxInclusiveDefault ? total_amount : net_amount;
  const share = agreed && quoted ? agreed / quoted : 1;
  let sum = 0;
  return lines.map((line) => {
    // The running sums are rounded, not the lines, so that no cent gets lost.
    const before = round2Money(sum * share);
    sum += line.amount;
    const amount = round2Money(round2Money(sum * share) - before);
    const rate = round2Money(line.rate * share);
    // Drop a quantity that no longer matches the price: it would look wrong on the invoice.
    const isEven = share === 1 || round2Money(effQty(line) * rate) === amount;
    return toPricedLine({ ...line, amount, rate, qty: isEven ? line.qty : null });
  });
}

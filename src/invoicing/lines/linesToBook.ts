import type { Row } from '@/core/database';
import { round2Money } from '@/core/money';
import { getTaxConfig } from '@/i18n/tax';
import { invoiceItemsToLineItems } from './invoiceLines';
import { sumLines } from './lineItems';

export type QuotedWork = { items?: unknown } & Partial<Pick<Row<'invoices'>, 'total_amount' | 'net_amount'>>;

/**
 * A quote's lines, priced as its visits are booked. A quote can add tax to prices that usually include it, or the other
 * way round. The visit's invoice does what is usual in the country, and has to come to the total that was accepted.
 */
export function linesToBook({ items, total_amount, net_amount }: QuotedWork, country?: string | null) {
  const lines = invoiceItemsToLineItems(items);
  const quoted = sumLines(lines);
  const agreed = getTaxConfig(country).taxInclusiveDefault ? total_amount : net_amount;
  const share = agreed && quoted ? agreed / quoted : 1;
  let sum = 0;
  return lines.map(({ description, amount }) => {
    // From sum to sum, so that no cent gets lost between the lines.
    const before = round2Money(sum * share);
    sum += amount;
    return { description, price: round2Money(round2Money(sum * share) - before) };
  });
}

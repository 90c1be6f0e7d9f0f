import { readNumber, round2Money } from '@/core/money';
import {
  type InvoiceItem,
  linesToInvoiceItems,
} from '../../../supabase/functions/_shared/invoices/invoiceItems';
import { textOf } from './jobLines';
import { type LineItem, unitOr } from './lineItems';

export { type InvoiceItem, linesToInvoiceItems };

export function invoiceItemsToLineItems(items: unknown): LineItem[] {
  return Array.isArray(items)
    ? items.map((item, place) => lineOf((item ?? {}) as Partial<Record<string, unknown>>, place))
    : [];
}

function lineOf(item: Partial<Record<string, unknown>>, place: number): LineItem {
  // The stored price: if the rate was rounded, it can differ from quantity times rate.
  const amount = round2Money(readNumber(item.price ?? item.total));
  const quantified = item.quantity != null;
  return {
    // Not random: two phones that save the invoice unchanged must write the same id.
    id: textOf(item.id) || `item-${place}`,
    description: textOf(item.description) || 'Service',
    rate: quantified ? readNumber(item.unit_price) : amount,
    amount,
    qty: quantified ? readNumber(item.quantity) : null,
    unit: quantified ? unitOr('EA', item.unit) : null,
    support_code: textOf(item.support_code) || null,
    duration_min: item.unit_duration == null ? null : readNumber(item.unit_duration),
    service_type: textOf(item.service_type) || null,
    prepaid_visits: item.prepaid_visits == null ? null : readNumber(item.prepaid_visits),
    price_per_visit: item.price_per_visit == null ? null : readNumber(item.price_per_visit),
    source_job_id: textOf(item.source_job_id) || null,
  };
}

import { readNumber, round2Money } from '@/core/money';
import { textOf } from './jobLines';
import { type LineItem, makeLineId, type Unit, unitOr } from './lineItems';

/** A line as the invoice's `items` keep it. */
export interface InvoiceItem {
  id?: string;
  description: string;
  price: string | number;
  quantity?: number;
  unit?: Unit | 'visit';
  unit_price?: number;
  support_code?: string;
  prepaid_visits?: number;
  price_per_visit?: number;
  service_type?: string;
  source_job_id?: string;
}

export function invoiceItemsToLineItems(items: unknown): LineItem[] {
  return Array.isArray(items)
    ? items.map((item) => lineOf((item ?? {}) as Partial<Record<string, unknown>>))
    : [];
}

function lineOf(item: Partial<Record<string, unknown>>): LineItem {
  // The stored price stands, also where a discount made it differ from quantity times rate.
  const amount = round2Money(readNumber(item.price ?? item.total));
  const quantified = item.quantity != null;
  return {
    id: textOf(item.id) || makeLineId(),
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

export const linesToInvoiceItems = (lines: readonly LineItem[]): InvoiceItem[] =>
  lines.map((line) => ({
    id: line.id,
    description: line.description,
    price: String(round2Money(line.amount)),
    ...quantityOf(line),
    ...(line.prepaid_visits && {
      prepaid_visits: line.prepaid_visits,
      ...(line.price_per_visit != null && { price_per_visit: line.price_per_visit }),
      ...(line.service_type && { service_type: line.service_type }),
    }),
    ...(line.source_job_id && { source_job_id: line.source_job_id }),
  }));

/** An invoice shows the quantity also of a single hour, which a job's columns keep as a plain price. */
function quantityOf({ qty, unit, support_code, rate }: LineItem): Partial<InvoiceItem> {
  if (!qty || qty < 0 || (qty <= 1 && !unit && !support_code)) return {};
  return {
    quantity: qty,
    unit: unit ?? 'EA',
    unit_price: readNumber(rate),
    ...(support_code && { support_code }),
  };
}

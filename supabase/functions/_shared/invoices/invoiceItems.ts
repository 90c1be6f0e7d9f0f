import { readNumber, round2Money } from '../money.ts';
import { isMeaningful, jobToLineItems, type JobWithLines, type LineItem, type Unit } from './lineItems.ts';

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

/**
 * What a visit's invoice bills when it goes out: `drafted`, as it was saved, unless the visit has got another price
 * since. Then the visit's own lines count.
 */
export function itemsToSend(visit: JobWithLines, drafted?: unknown): InvoiceItem[] {
  const saved: InvoiceItem[] = Array.isArray(drafted) ? drafted : [];
  const total = round2Money(saved.reduce((sum, { price }) => sum + readNumber(price), 0));
  const isBundle = saved.some(({ prepaid_visits }) => prepaid_visits);
  if (isBundle || (saved.length && total === round2Money(readNumber(visit.price)))) return saved;
  const items = linesToInvoiceItems(jobToLineItems(visit).filter(isMeaningful));
  // More work stands behind the visit's own. Without its mark the client would be billed for it again.
  const unmarked = items.slice(1).reverse();
  for (const { source_job_id, description } of saved.filter((line) => line.source_job_id).reverse()) {
    const place = unmarked.findIndex((item) => item.description === description);
    if (place >= 0) unmarked.splice(place, 1)[0]!.source_job_id = source_job_id;
  }
  return items;
}

/** An item's price. A minus sign is dropped, so -5 counts as 5. */
export const safeFloat = (price: string | number | null | undefined): number =>
  readNumber(String(price ?? '').replaceAll('-', ''));

export type StoredInvoiceItem = InvoiceItem & { price: number };

/** The wizard's items as the invoice's row keeps them. */
export const toEngineItems = (items: readonly InvoiceItem[]): StoredInvoiceItem[] =>
  items.map((item) => ({
    id: item.id,
    description: item.description,
    price: safeFloat(item.price),
    ...(item.prepaid_visits && {
      prepaid_visits: item.prepaid_visits,
      price_per_visit: item.price_per_visit,
      service_type: item.service_type,
    }),
    ...(item.quantity !== undefined && {
      quantity: item.quantity,
      unit: item.unit,
      unit_price: item.unit_price,
      ...(item.support_code && { support_code: item.support_code }),
    }),
    ...(item.source_job_id && { source_job_id: item.source_job_id }),
  }));

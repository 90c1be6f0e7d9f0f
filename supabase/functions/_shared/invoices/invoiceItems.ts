import { readNumber, round2Money } from '../money.ts';
import { serviceNameKey } from '../serviceNameKey.ts';
import { isMeaningful, jobToLineItems, type JobWithLines, type LineItem, type Unit } from './lineItems.ts';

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

function quantityOf({ qty, unit, support_code, rate }: LineItem): Partial<InvoiceItem> {
  if (!qty || qty < 0 || (qty === 1 && !unit && !support_code)) return {};
  return {
    quantity: qty,
    unit: unit ?? 'EA',
    unit_price: readNumber(rate),
    ...(support_code && { support_code }),
  };
}

/** `drafted_work` is the visit's work when its draft was saved. Null if the work hasn't changed since. */
export type DraftedVisit = JobWithLines & { drafted_work?: unknown };

/** The items that a visit's invoice bills: the draft's, if it sells a bundle or the visit hasn't changed since. */
export function itemsToSend(visit: DraftedVisit, drafted?: unknown): InvoiceItem[] {
  const saved: InvoiceItem[] = Array.isArray(drafted) ? drafted : [];
  const total = round2Money(saved.reduce((sum, { price }) => sum + readNumber(price), 0));
  const isBundle = saved.some(({ prepaid_visits }) => prepaid_visits);
  const isCurrent = !visit.drafted_work && total === round2Money(readNumber(visit.price));
  return isBundle || (saved.length && isCurrent) ? saved : itemsOfVisit(visit, saved);
}

/**
 * Makes new invoice items from the visit's present lines. If a line hasn't changed, its item in the draft (`saved`)
 * stays as it is. If a line has a new price, its item keeps the typed name and the `source_job_id`. Items without a
 * price stay too.
 */
function itemsOfVisit(visit: DraftedVisit, saved: readonly InvoiceItem[]): InvoiceItem[] {
  const linesOf = (job: JobWithLines) => jobToLineItems(job).filter(isMeaningful);
  const rest = saved.map((item) => ({
    item,
    description: item.description,
    amount: round2Money(readNumber(item.price)),
  }));
  // Finds the draft's item for each line that the visit had when the draft was saved. An item may have another name
  // than its line, but it has the same amount.
  const former = (visit.drafted_work ? linesOf(visit.drafted_work) : []).map((line) => {
    const drafted = takeSame(rest, line) ?? take(rest, ({ amount }) => amount === line.amount);
    return { ...line, item: drafted?.item };
  });
  const items = linesOf(visit).flatMap((line, place) => {
    const own = linesToInvoiceItems([line])[0]!;
    const was = takeLine(former, line, place);
    const item = was ? was.item : takeLine(rest, line, place)?.item;
    // A free line that was taken off the draft stays off.
    if (!item) return was && !line.amount ? [] : own;
    if (was?.amount === line.amount && was.qty === line.qty) return item;
    const { description, source_job_id } = item;
    return { ...own, description, ...(source_job_id && { source_job_id }) };
  });
  return [...items, ...rest.flatMap(({ item, amount }) => (amount ? [] : item))];
}

function take<Line>(from: Line[], fits: (line: Line) => boolean, isLast = false): Line | undefined {
  const place = isLast ? from.findLastIndex(fits) : from.findIndex(fits);
  return place < 0 ? undefined : from.splice(place, 1)[0];
}

type NamedAmount = Pick<LineItem, 'description' | 'amount'>;

const isNamed =
  ({ description }: NamedAmount) =>
  (line: NamedAmount): boolean =>
    serviceNameKey(line.description) === serviceNameKey(description);

const takeSame = <Line extends NamedAmount>(from: Line[], wanted: NamedAmount) =>
  take(from, (line) => isNamed(wanted)(line) && line.amount === wanted.amount);

/**
 * Takes the line out of `from` that has the same name as `wanted` and, if possible, the same price. If several lines
 * have this name but another price, the visit's first line (`place` 0) gets the first of them, and its later lines get
 * the last. Lines that bill other visits come last, both in the visit and in `from`.
 */
const takeLine = <Line extends NamedAmount>(from: Line[], wanted: NamedAmount, place: number) =>
  takeSame(from, wanted) ?? take(from, isNamed(wanted), place > 0);

/** A minus sign is dropped, so -5 counts as 5. */
export const safeFloat = (price: string | number | null | undefined): number =>
  readNumber(String(price ?? '').replaceAll('-', ''));

export type StoredInvoiceItem = InvoiceItem & { price: number };

/** The items as the invoice's row keeps them. */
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

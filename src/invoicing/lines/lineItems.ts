import { readNumber, round2Money } from '@/core/money';
import {
  isMeaningful,
  type LineItem,
  makeLineId,
  sumLines,
  type Unit,
  unitOr,
} from '../../../supabase/functions/_shared/invoices/lineItems';

// Line items, as their editors in the app use them. The backend functions write invoices from line items too.

export { isMeaningful, type LineItem, makeLineId, sumLines, type Unit, unitOr };

/** A service from the price list or from earlier work. */
export interface PricedService {
  service_name?: string | null;
  name?: string | null;
  default_price?: unknown;
  price?: unknown;
  is_unit_billing?: boolean | null;
  unit?: string | null;
  duration_minutes?: number | null;
}

/** Removes the minus from a typed price or quantity: no line can lower the total. */
export const withoutMinus = (typed: string): string => typed.replace(/[-\u2212\u2013]/g, '');

/** The quantity that a line is charged for. */
export const effQty = ({ qty }: Pick<LineItem, 'qty'>): number =>
  qty && qty > 0 && qty < Infinity ? qty : 1;

export const isQuantifiedLine = (line: Pick<LineItem, 'qty'>): boolean => effQty(line) !== 1;

export const recomputeAmount = <Line extends LineItem>(line: Line): Line => ({
  ...line,
  amount: round2Money(effQty(line) * readNumber(line.rate)),
});

/**
 * Edits one line. Computes its amount again only if its quantity or rate changes: otherwise a new name could change a
 * rounded price by a cent.
 */
export const withEdit = (lines: readonly LineItem[], id: string, fields: Partial<LineItem>): LineItem[] =>
  lines.map((line) => {
    if (line.id !== id) return line;
    const edited = { ...line, ...fields };
    return 'rate' in fields || 'qty' in fields ? recomputeAmount(edited) : edited;
  });

/** `byQuantity`: for a client who is charged by quantity, such as hours or bags. */
export const newBlankLine = (byQuantity?: boolean | null): LineItem => ({
  id: makeLineId(),
  description: '',
  rate: 0,
  amount: 0,
  qty: byQuantity ? 1 : null,
});

export function serviceToLine(service: PricedService): LineItem {
  const description = service.service_name || service.name || '';
  const price = round2Money(readNumber(service.default_price ?? service.price));
  return {
    id: makeLineId(),
    description,
    rate: price,
    amount: price,
    qty: null,
    unit: service.is_unit_billing ? unitOr('H', service.unit) : null,
    duration_min: service.duration_minutes ?? null,
    service_type: description || null,
  };
}

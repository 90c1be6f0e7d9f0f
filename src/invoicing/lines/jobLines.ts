import { readNumber, round2Money } from '@/core/money';
import { t } from '@/i18n/messages';
import { jobToLineItems, textOf } from '../../../supabase/functions/_shared/invoices/lineItems';
import { effQty, isMeaningful, isQuantifiedLine, type LineItem, sumLines, type Unit } from './lineItems';

// A job's row stores its lines in columns: the total price, the first line's name, and the others as extras. Once a
// line is charged by quantity, all lines are stored with their units instead.

export { jobToLineItems, textOf };

export type ExtraItem = {
  description: string;
  price: number;
};

export type UnitLineItem = {
  id: string;
  description: string;
  support_code: string;
  quantity: number;
  unit: Unit;
  unit_price: number;
  total: number;
  unit_duration?: number;
};

export interface JobLineColumns {
  price: number;
  service_type: string | null;
  extra_items: ExtraItem[] | null;
  unit_line_items: UnitLineItem[] | null;
}

export function linesToJobColumns(entered: readonly LineItem[]): JobLineColumns {
  const lines = entered.filter(isMeaningful);
  const shared = { price: sumLines(lines), service_type: lines[0]?.description.trim() || null };
  if (lines.some(isQuantifiedLine)) {
    return { ...shared, extra_items: null, unit_line_items: lines.map(unitColumn) };
  }
  const extras = lines
    .slice(1)
    .map((line) => ({ description: extraNameOf(line), price: round2Money(line.amount) }));
  return { ...shared, extra_items: extras.length ? extras : null, unit_line_items: null };
}

/** Trimmed, as phones add a space after each word that they complete. */
export const extraNameOf = ({ description }: LineItem): string =>
  description.trim() || t('quickAdd.extraLineFallback');

const unitColumn = (line: LineItem, place: number): UnitLineItem => ({
  id: line.id,
  description: place ? extraNameOf(line) : line.description.trim(),
  support_code: line.support_code ?? '',
  quantity: effQty(line),
  unit: line.unit ?? 'EA',
  unit_price: round2Money(readNumber(line.rate)),
  total: round2Money(line.amount),
  ...(line.duration_min != null && { unit_duration: line.duration_min }),
});

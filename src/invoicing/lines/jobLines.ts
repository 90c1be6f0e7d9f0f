import { readNumber, round2Money } from '@/core/money';
import {
  effQty,
  isQuantifiedLine,
  type LineItem,
  makeLineId,
  sumLines,
  type Unit,
  unitOr,
} from './lineItems';

// A job's row keeps its lines in columns: the price of all of them, the first one's name, and the others
// either as extras or, once something is charged by quantity, every line with its units.

/** The columns of a row; older rows and copies on the phone hold less, and numbers as texts. */
export interface JobWithLines {
  service_type?: string | null;
  price?: unknown;
  extra_items?: unknown;
  /** Where older rows keep their extras. */
  extras?: unknown;
  unit_line_items?: unknown;
}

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

type Stored = Partial<Record<string, unknown>> | null;

export function jobToLineItems(job: JobWithLines): LineItem[] {
  const service_type = job.service_type || null;
  const unitLines = listOf(job.unit_line_items);
  if (unitLines.length) return unitLines.map((stored) => unitLine(stored, service_type));

  const extras = listOf(job.extra_items ?? job.extras).map((stored, index) => {
    const price = round2Money(readNumber(stored?.price));
    return { id: `extra-${index}`, description: textOf(stored?.description) || 'Extra', ...plainly(price) };
  });
  const own = Math.max(0, round2Money(readNumber(job.price) - sumLines(extras)));
  return [
    { id: 'primary', description: service_type ?? 'Service', ...plainly(own), service_type },
    ...extras,
  ];
}

export function linesToJobColumns(lines: readonly LineItem[]): JobLineColumns {
  const shared = { price: sumLines(lines), service_type: lines[0]?.description.trim() || null };
  if (lines.some(isQuantifiedLine)) {
    return { ...shared, extra_items: null, unit_line_items: lines.map(unitColumn) };
  }
  const extras = lines
    .slice(1)
    .map(({ description, amount }) => ({ description, price: round2Money(amount) }));
  return { ...shared, extra_items: extras.length ? extras : null, unit_line_items: null };
}

function unitLine(stored: Stored, service_type: string | null): LineItem {
  const { total, quantity, unit_price, unit_duration } = stored ?? {};
  const amount = round2Money(
    typeof total === 'number' ? total : readNumber(quantity) * readNumber(unit_price),
  );
  return {
    id: textOf(stored?.id) || makeLineId(),
    description: textOf(stored?.description) || 'Service',
    rate: readNumber(unit_price) || amount,
    amount,
    qty: readNumber(quantity) || null,
    unit: unitOr('EA', stored?.unit),
    support_code: textOf(stored?.support_code) || null,
    duration_min: unit_duration == null ? null : readNumber(unit_duration),
    service_type,
  };
}

const unitColumn = (line: LineItem): UnitLineItem => ({
  id: line.id,
  description: line.description,
  support_code: line.support_code ?? '',
  quantity: effQty(line),
  unit: line.unit ?? 'EA',
  unit_price: round2Money(readNumber(line.rate)),
  total: round2Money(line.amount),
  ...(line.duration_min != null && { unit_duration: line.duration_min }),
});

const plainly = (price: number) => ({ rate: price, amount: price, qty: null });

const listOf = (stored: unknown): Stored[] => (Array.isArray(stored) ? (stored as Stored[]) : []);

export const textOf = (stored: unknown): string =>
  typeof stored === 'string' ? stored : typeof stored === 'number' ? String(stored) : '';

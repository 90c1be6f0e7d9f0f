import type { Json } from '@/core/database';
import { fieldsOf } from '@/core/json';
import { readTyped, round2Money } from '@/core/money';
import { textOf } from '@/invoicing/lines/jobLines';
import { makeLineId } from '@/invoicing/lines/lineItems';

/** One line of a service that is priced by its parts. Figures are texts while they are edited. */
export interface UnitLine {
  id: string;
  description: string;
  /** Can't be edited here, but is kept with the line. */
  support_code: string;
  quantity: string;
  unit: string;
  unit_price: string;
  total: number;
  /** Minutes. */
  unit_duration: string;
}

export const newUnitLine = (): UnitLine => ({
  id: makeLineId(),
  description: '',
  support_code: '',
  quantity: '1',
  unit: 'EA',
  unit_price: '',
  total: 0,
  unit_duration: '',
});

export const withTotal = (line: UnitLine): UnitLine => ({
  ...line,
  total: round2Money(readTyped(line.quantity) * readTyped(line.unit_price)),
});

export const sumOf = (lines: readonly UnitLine[]): number =>
  round2Money(lines.reduce((sum, { total }) => sum + total, 0));

export const minutesOf = (lines: readonly UnitLine[]): number =>
  lines.reduce(
    (sum, { quantity, unit_duration }) => sum + Math.round(readTyped(quantity) * readTyped(unit_duration)),
    0,
  );

/** "1h 35min"; null for lines without minutes. */
export function formatTotalDuration(lines: readonly UnitLine[]): string | null {
  const total = minutesOf(lines);
  const [hours, minutes] = [Math.floor(total / 60), total % 60];
  return [hours && `${hours}h`, minutes && `${minutes}min`].filter(Boolean).join(' ') || null;
}

/** The lines that a service's row keeps. */
export const readUnitLines = (stored: Json): UnitLine[] =>
  Array.isArray(stored) ? stored.map(readUnitLine) : [];

function readUnitLine(stored: Json): UnitLine {
  const { id, description, support_code, quantity, unit, unit_price, total, unit_duration } =
    fieldsOf(stored);
  const line = withTotal({
    id: textOf(id) || makeLineId(),
    description: textOf(description),
    support_code: textOf(support_code),
    quantity: textOf(quantity) || '1',
    unit: textOf(unit) || 'EA',
    unit_price: textOf(unit_price),
    total: 0,
    unit_duration: textOf(unit_duration),
  });
  return typeof total === 'number' ? { ...line, total } : line;
}

export const unitLineToStore = (line: UnitLine) => ({
  ...line,
  quantity: readTyped(line.quantity),
  unit_price: readTyped(line.unit_price),
  unit_duration: readTyped(line.unit_duration),
});

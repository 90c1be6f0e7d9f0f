import { readNumber, round2Money } from '@/core/money';

// What was done on a visit and what it costs, as every line editor holds it.

const UNITS = ['H', 'EA', 'D', 'WK'] as const;
export type Unit = (typeof UNITS)[number];

export interface LineItem {
  id: string;
  description: string;
  /** The price of one unit. */
  rate: number;
  /** The whole line's, to the cent. */
  amount: number;
  /** Null where nobody gave a quantity: it counts as 1. */
  qty?: number | null;
  unit?: Unit | null;
  support_code?: string | null;
  /** Per unit; for an extra of every Nth visit the minutes that it adds to those visits. */
  duration_min?: number | null;
  service_type?: string | null;
  prepaid_visits?: number | null;
  price_per_visit?: number | null;
  /** The job that the line bills, when it isn't the invoice's own. */
  source_job_id?: string | null;
  /** An extra of every Nth visit alone; 1 or nothing is every visit. */
  every_n_visits?: number | null;
  /** The first visit with that extra; lines that were added in this edit have none yet. */
  start_at_visit?: number | null;
}

/** A service of the business's price list, or what the app remembers of one. */
export interface PricedService {
  service_name?: string | null;
  name?: string | null;
  default_price?: unknown;
  price?: unknown;
  is_unit_billing?: boolean | null;
  unit?: string | null;
  duration_minutes?: number | null;
}

/** The quantity that a line is charged for. */
export const effQty = ({ qty }: Pick<LineItem, 'qty'>): number =>
  qty && qty > 0 && qty < Infinity ? qty : 1;

export const isQuantifiedLine = (line: Pick<LineItem, 'qty'>): boolean => effQty(line) > 1;

/** A line that says or costs something; editors leave the others out. */
export const isMeaningful = ({ description, amount }: LineItem): boolean =>
  description.trim() !== '' || amount > 0;

export const lineTotal = (line: Pick<LineItem, 'amount'>): number => round2Money(line.amount);

export const sumLines = (lines: readonly Pick<LineItem, 'amount'>[]): number =>
  round2Money(lines.reduce((sum, line) => sum + lineTotal(line), 0));

/** Every edit of a line ends here, so that its amount follows from its quantity and rate. */
export const recomputeAmount = <Line extends LineItem>(line: Line): Line => ({
  ...line,
  amount: round2Money(effQty(line) * readNumber(line.rate)),
});

let made = 0;

export function makeLineId(): string {
  const random = Math.random().toString(36).slice(2, 7);
  return `li-${Date.now()}-${(made++).toString(36)}-${random}`;
}

export const newBlankLine = (): LineItem => ({
  id: makeLineId(),
  description: '',
  rate: 0,
  amount: 0,
  qty: null,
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

export const unitOr = (fallback: Unit, stored: unknown): Unit =>
  UNITS.find((unit) => unit === stored) ?? fallback;

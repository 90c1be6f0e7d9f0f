import { readNumber, round2Money } from '../money.ts';

// What was done on a visit and what it costs: the lines of its job's row, and those of a new invoice.

const UNITS = ['H', 'EA', 'D', 'WK'] as const;
export type Unit = (typeof UNITS)[number];

export interface LineItem {
  id: string;
  description: string;
  /** The price of one unit. */
  rate: number;
  /** The price of the whole line, to the cent. */
  amount: number;
  /** Null counts as 1. */
  qty?: number | null;
  unit?: Unit | null;
  support_code?: string | null;
  /** Per unit. */
  duration_min?: number | null;
  service_type?: string | null;
  prepaid_visits?: number | null;
  price_per_visit?: number | null;
  /** The job that the line bills, when it isn't the invoice's own. */
  source_job_id?: string | null;
  /** The extra is billed on every Nth visit only. 1 or empty: on every visit. */
  every_n_visits?: number | null;
  /** The first visit with the extra. Empty for extras that aren't in the series' template. */
  start_at_visit?: number | null;
}

export const isMeaningful = ({ description, amount }: LineItem): boolean =>
  description.trim() !== '' || amount > 0;

const lineTotal = (line: Pick<LineItem, 'amount'>): number => round2Money(line.amount);

export const sumLines = (lines: readonly Pick<LineItem, 'amount'>[]): number =>
  round2Money(lines.reduce((sum, line) => sum + lineTotal(line), 0));

let made = 0;

export function makeLineId(): string {
  const random = Math.random().toString(36).slice(2, 7);
  return `li-${Date.now()}-${(made++).toString(36)}-${random}`;
}

export const unitOr = (fallback: Unit, stored: unknown): Unit =>
  UNITS.find((unit) => unit === stored) ?? fallback;

/** The columns of a job's row. Older rows and copies on the phone have fewer, and some numbers as texts. */
export interface JobWithLines {
  service_type?: string | null;
  price?: unknown;
  extra_items?: unknown;
  /** Where older rows keep their extras. */
  extras?: unknown;
  unit_line_items?: unknown;
}

type Stored = Partial<Record<string, unknown>> | null;

export function jobToLineItems(job: JobWithLines): LineItem[] {
  const service_type = job.service_type || null;
  const unitLines = listOf(job.unit_line_items);
  if (unitLines.length) return unitLines.map((stored, index) => unitLine(stored, index, service_type));

  const extras = listOf(job.extra_items ?? job.extras).map((stored, index) => {
    const price = round2Money(readNumber(stored?.price));
    return {
      id: `extra-${index}`,
      description: textOf(stored?.description).trim() || 'Extra',
      ...plainly(price),
    };
  });
  const own = Math.max(0, round2Money(readNumber(job.price) - sumLines(extras)));
  return [
    { id: 'primary', description: service_type ?? 'Service', ...plainly(own), service_type },
    ...extras,
  ];
}

function unitLine(stored: Stored, index: number, service_type: string | null): LineItem {
  const { total, quantity, unit_price, unit_duration } = stored ?? {};
  const amount = round2Money(
    typeof total === 'number' ? total : readNumber(quantity) * readNumber(unit_price),
  );
  return {
    // On later visits of a series, which the server books, lines may have no ids.
    id: textOf(stored?.id) || `unit-${index}`,
    description: textOf(stored?.description).trim() || 'Service',
    rate: readNumber(unit_price) || amount,
    amount,
    qty: readNumber(quantity) || null,
    unit: unitOr('EA', stored?.unit),
    support_code: textOf(stored?.support_code) || null,
    duration_min: unit_duration == null ? null : readNumber(unit_duration),
    service_type,
  };
}

const plainly = (price: number) => ({ rate: price, amount: price, qty: null });

const listOf = (stored: unknown): Stored[] => (Array.isArray(stored) ? (stored as Stored[]) : []);

export const textOf = (stored: unknown): string =>
  typeof stored === 'string' ? stored : typeof stored === 'number' ? String(stored) : '';

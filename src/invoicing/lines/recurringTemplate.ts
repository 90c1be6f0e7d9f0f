import { isRecord } from '@/core/json';
import { round2Money } from '@/core/money';
import { t } from '@/i18n/messages';
import { FREQUENCY_DAYS } from '@/jobs/frequencies';
import { extraNameOf, type JobLineColumns, linesToJobColumns, textOf } from './jobLines';
import {
  effQty,
  isMeaningful,
  isQuantifiedLine,
  type LineItem,
  makeLineId,
  newBlankLine,
  type Unit,
  unitOr,
} from './lineItems';

/** The price and length of a series' visits, with extras that are due at every Nth visit. */
export type RecurringTemplate = {
  base: TemplatePrice & { duration_minutes: number };
  items: TemplateExtra[];
};

type TemplatePrice = {
  price: number;
  /** Only for a line that is charged by quantity. */
  quantity?: number;
  unit_price?: number;
  unit?: Unit;
  support_code?: string;
};

export type TemplateExtra = TemplatePrice & {
  description: string;
  /** 0 for an extra that is due at every visit: `base` includes its minutes. */
  duration_minutes: number;
  every_n_visits: number;
  start_at_visit: number;
};

export const CADENCE_OPTIONS = [
  { n: 1, label: 'Every visit' },
  { n: 2, label: 'Every 2nd' },
  { n: 3, label: 'Every 3rd' },
  { n: 4, label: 'Every 4th' },
] as const;

/** Returns null for a damaged template, rather than apply half of it. */
export function parseTemplate(stored: unknown): RecurringTemplate | null {
  if (!isRecord(stored) || !isRecord(stored.base) || !Array.isArray(stored.items)) return null;
  const items = stored.items.map(parseExtra);
  if (!items.every((item) => item !== null)) return null;
  const { base } = stored;
  return { base: { ...parsePrice(base), duration_minutes: wholeFrom(0, base.duration_minutes) }, items };
}

function parsePrice(stored: Record<string, unknown>): TemplatePrice {
  const { price, quantity, unit_price, unit, support_code } = stored;
  return {
    price: round2Money(price),
    ...(Number(quantity) > 0 && { quantity: Number(quantity), unit_price: round2Money(unit_price) }),
    ...(unit != null && { unit: unitOr('EA', unit) }),
    ...(textOf(support_code) && { support_code: textOf(support_code) }),
  };
}

function parseExtra(stored: unknown): TemplateExtra | null {
  if (!isRecord(stored) || typeof stored.description !== 'string' || !stored.description.trim()) return null;
  return {
    description: stored.description,
    ...parsePrice(stored),
    duration_minutes: wholeFrom(0, stored.duration_minutes),
    every_n_visits: wholeFrom(1, stored.every_n_visits),
    start_at_visit: wholeFrom(1, stored.start_at_visit),
  };
}

export const isItemActive = (
  { every_n_visits, start_at_visit }: Pick<TemplateExtra, 'every_n_visits' | 'start_at_visit'>,
  visitNumber: number,
): boolean =>
  visitNumber >= start_at_visit && (visitNumber - start_at_visit) % Math.max(1, every_n_visits) === 0;

/** The lines for the visit with this number: the service, and the extras that are due. */
export const linesDueAt = (lines: readonly LineItem[], visitNumber: number): LineItem[] =>
  lines
    .filter(isMeaningful)
    .filter((line, index) => !index || isItemActive(extraOf(line, visitNumber), visitNumber));

export function resolveTemplateAt(
  template: RecurringTemplate,
  visitNumber: number,
  serviceName: string | null = null,
): JobLineColumns & { duration_minutes: number } {
  const due = template.items.filter((item) => isItemActive(item, visitNumber));
  return {
    ...linesToJobColumns(templateToLines({ ...template, items: due }, serviceName, makeLineId)),
    duration_minutes: template.base.duration_minutes + minutesOf(due),
  };
}

/** The price of a visit at which all extras are due. */
export const peakVisitPrice = ({ base, items }: RecurringTemplate): number =>
  round2Money(items.reduce((sum, { price }) => sum + price, base.price));

/**
 * Returns null if every extra is due at every visit. `subtractActive`: the minutes of this visit's stored occasional
 * extras are subtracted from `totalMinutes`, as the template lists them separately. Pass false for a new series.
 */
export function buildTemplateFromLines(
  lines: readonly LineItem[],
  totalMinutes: number,
  visitNumber: number,
  subtractActive = true,
): RecurringTemplate | null {
  const isAlwaysDue = ({ every_n_visits, start_at_visit }: TemplateExtra) =>
    every_n_visits === 1 && start_at_visit <= visitNumber;
  const template = templateFromLines(lines, totalMinutes, visitNumber, subtractActive);
  return template.items.every(isAlwaysDue) ? null : template;
}

/** Like `buildTemplateFromLines`, but never null. */
export function templateFromLines(
  lines: readonly LineItem[],
  totalMinutes: number,
  visitNumber: number,
  subtractActive = true,
): RecurringTemplate {
  const [primary = newBlankLine(), ...further] = lines.filter(isMeaningful);
  const active = subtractActive ? activeExtraMinutes(lines, visitNumber) : 0;
  return {
    base: { ...priceOf(primary), duration_minutes: Math.max(0, Math.round(totalMinutes) - active) },
    items: further.map((line) => extraOf(line, visitNumber)),
  };
}

/** The extras of the series' stored template that fall on this visit. */
const storedExtrasDueAt = (lines: readonly LineItem[], visitNumber: number): LineItem[] =>
  linesDueAt(lines, visitNumber)
    .slice(1)
    .filter(({ start_at_visit }) => start_at_visit != null);

/** The minutes of this visit's stored extras, without the extras that are due at every visit. */
const activeExtraMinutes = (lines: readonly LineItem[], visitNumber: number): number =>
  minutesOf(storedExtrasDueAt(lines, visitNumber).map((line) => extraOf(line, visitNumber)));

/** The minutes of this visit's stored extras, including the extras that are due at every visit. */
export const extraMinutesInLength = (lines: readonly LineItem[], visitNumber: number): number =>
  storedExtrasDueAt(lines, visitNumber).reduce((sum, line) => sum + minutesOfLine(line), 0);

function extraOf(line: LineItem, visitNumber: number): TemplateExtra {
  const every_n_visits = cadenceOf(line);
  return {
    description: extraNameOf(line),
    ...priceOf(line),
    duration_minutes: every_n_visits > 1 ? minutesOfLine(line) : 0,
    every_n_visits,
    start_at_visit: line.start_at_visit == null ? visitNumber : wholeFrom(1, line.start_at_visit),
  };
}

const priceOf = (line: LineItem): TemplatePrice => ({
  price: round2Money(line.amount),
  ...(isQuantifiedLine(line) && { quantity: effQty(line), unit_price: round2Money(line.rate) }),
  ...(line.unit && { unit: line.unit }),
  ...(line.support_code && { support_code: line.support_code }),
});

const chargeOf = ({ price, quantity, unit_price, unit, support_code }: TemplatePrice) => ({
  rate: unit_price ?? price,
  amount: price,
  qty: quantity ?? null,
  unit,
  support_code,
});

export function templateToLines(
  { base, items }: RecurringTemplate,
  serviceName: string | null,
  makeId: () => string,
): LineItem[] {
  return [
    {
      id: 'primary',
      description: serviceName || t('dayClosure.service'),
      ...chargeOf(base),
      service_type: serviceName || null,
    },
    ...items.map((item, index) => ({
      id: `tpl-${index}-${makeId()}`,
      description: item.description,
      ...chargeOf(item),
      duration_min: item.duration_minutes / (item.quantity ?? 1) || null,
      every_n_visits: item.every_n_visits,
      start_at_visit: item.start_at_visit,
    })),
  ];
}

/** How often an extra is due, such as "≈ every 3 weeks". */
export function cadenceCaption(count: number, frequency: string | null): string | null {
  if (count <= 1 || !frequency) return null;
  if (frequency === 'Monthly') return t('quickAdd.cadenceMonths', { count });
  const days = (FREQUENCY_DAYS[frequency] ?? 0) * count;
  if (!days) return null;
  return days % 7 && days < 14
    ? t('quickAdd.cadenceDays', { count: days })
    : t('quickAdd.cadenceWeeks', { count: Math.round(days / 7) });
}

const cadenceOf = ({ every_n_visits }: LineItem): number => wholeFrom(1, every_n_visits);

const minutesOfLine = (line: LineItem): number => wholeFrom(0, effQty(line) * (line.duration_min ?? 0));

const minutesOf = (extras: readonly TemplateExtra[]): number =>
  extras.reduce((sum, { duration_minutes }) => sum + duration_minutes, 0);

function wholeFrom(least: number, value: unknown): number {
  const whole = Math.round(Number(value ?? 0));
  return Number.isFinite(whole) ? Math.max(least, whole) : least;
}

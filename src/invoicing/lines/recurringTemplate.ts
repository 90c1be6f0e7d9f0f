import { isRecord } from '@/core/json';
import { round2Money } from '@/core/money';
import { t } from '@/i18n/messages';
import { FREQUENCY_DAYS } from '@/jobs/frequencies';
import type { ExtraItem } from './jobLines';
import { isMeaningful, type LineItem } from './lineItems';

/** What the visits of a series cost and take, with extras that only every Nth visit has. */
export type RecurringTemplate = {
  base: { price: number; duration_minutes: number };
  items: TemplateExtra[];
};

export type TemplateExtra = {
  description: string;
  price: number;
  /** 0 for an extra of every visit: its minutes are part of the base. */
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

/** Null for anything but a whole template: a broken one is never half applied. */
export function parseTemplate(stored: unknown): RecurringTemplate | null {
  if (!isRecord(stored) || !isRecord(stored.base) || !Array.isArray(stored.items)) return null;
  const items = stored.items.map(parseExtra);
  if (!items.every((item) => item !== null)) return null;
  const { price, duration_minutes } = stored.base;
  return { base: { price: round2Money(price), duration_minutes: wholeFrom(0, duration_minutes) }, items };
}

function parseExtra(stored: unknown): TemplateExtra | null {
  if (!isRecord(stored) || typeof stored.description !== 'string' || !stored.description.trim()) return null;
  return {
    description: stored.description,
    price: round2Money(stored.price),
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

export function resolveTemplateAt({ base, items }: RecurringTemplate, visitNumber: number) {
  const due = items.filter((item) => isItemActive(item, visitNumber));
  const extra_items: ExtraItem[] | null = due.length
    ? due.map(({ description, price }) => ({ description, price }))
    : null;
  return {
    price: priceWith(base, due),
    duration_minutes: base.duration_minutes + minutesOf(due),
    extra_items,
  };
}

/** The price of the dearest visit that the series can have. */
export const peakVisitPrice = ({ base, items }: RecurringTemplate): number => priceWith(base, items);

/**
 * Null unless an extra comes on fewer than every visit. `totalMinutes` is the length that the user sees, which holds
 * the stored extras of this visit; where a new series is booked it is the base alone (`subtractActive` false).
 */
export function buildTemplateFromLines(
  lines: readonly LineItem[],
  totalMinutes: number,
  visitNumber: number,
  subtractActive = true,
): RecurringTemplate | null {
  const [primary, ...further] = lines.filter(isMeaningful);
  if (!primary || !further.some((line) => cadenceOf(line) > 1)) return null;
  const active = subtractActive ? activeExtraMinutes(lines, visitNumber) : 0;
  return {
    base: {
      price: round2Money(primary.amount),
      duration_minutes: Math.max(0, Math.round(totalMinutes) - active),
    },
    items: further.map((line) => extraOf(line, visitNumber)),
  };
}

/** The minutes of extras that the stored series already has, and that fall on this visit. */
export function activeExtraMinutes(lines: readonly LineItem[], visitNumber: number): number {
  const stored = lines
    .filter(isMeaningful)
    .slice(1)
    .filter(({ start_at_visit }) => start_at_visit != null);
  const extras = stored.map((line) => extraOf(line, visitNumber));
  return minutesOf(extras.filter((extra) => isItemActive(extra, visitNumber)));
}

function extraOf(line: LineItem, visitNumber: number): TemplateExtra {
  const every_n_visits = cadenceOf(line);
  return {
    description: line.description.trim() || t('quickAdd.extraLineFallback'),
    price: round2Money(line.amount),
    duration_minutes: every_n_visits > 1 ? wholeFrom(0, line.duration_min) : 0,
    every_n_visits,
    start_at_visit: line.start_at_visit == null ? visitNumber : wholeFrom(1, line.start_at_visit),
  };
}

export function templateToLines(
  { base, items }: RecurringTemplate,
  serviceName: string | null,
  makeId: () => string,
): LineItem[] {
  return [
    {
      id: 'primary',
      description: serviceName || t('dayClosure.service'),
      rate: base.price,
      amount: base.price,
      qty: null,
      service_type: serviceName || null,
    },
    ...items.map((item, index) => ({
      id: `tpl-${index}-${makeId()}`,
      description: item.description,
      rate: item.price,
      amount: item.price,
      qty: null,
      duration_min: item.duration_minutes || null,
      every_n_visits: item.every_n_visits,
      start_at_visit: item.start_at_visit,
    })),
  ];
}

/** "≈ every 3 weeks", for an extra of every Nth visit. */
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

const priceWith = (base: RecurringTemplate['base'], extras: readonly TemplateExtra[]): number =>
  round2Money(extras.reduce((sum, { price }) => sum + price, base.price));

const minutesOf = (extras: readonly TemplateExtra[]): number =>
  extras.reduce((sum, { duration_minutes }) => sum + duration_minutes, 0);

function wholeFrom(least: number, value: unknown): number {
  const whole = Math.round(Number(value ?? 0));
  return Number.isFinite(whole) ? Math.max(least, whole) : least;
}

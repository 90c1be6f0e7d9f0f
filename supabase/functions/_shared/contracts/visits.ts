import { addDays, type DayText, daysBetween } from './days.ts';

// The days between visits as contracts count them. The database has 90 and 180 for the last two.
const CONTRACT_FREQUENCY_DAYS = {
  Daily: 1,
  Weekly: 7,
  Fortnightly: 14,
  '3 Weekly': 21,
  'Monthly (4w)': 28,
  '6 Weekly': 42,
  'Bi-Monthly (8w)': 56,
  Quarterly: 91,
  '6 Months': 182,
};

export type ContractFrequency = keyof typeof CONTRACT_FREQUENCY_DAYS;

const CONTRACT_FREQUENCIES = Object.keys(CONTRACT_FREQUENCY_DAYS) as readonly ContractFrequency[];

const CONTRACT_FREQUENCY_ALIASES = new Map<string, ContractFrequency>([
  ['3 Weeks', '3 Weekly'],
  ['Bi-Monthly', 'Bi-Monthly (8w)'],
  ['6 Monthly', '6 Months'],
  ['Every 4 Weeks', 'Monthly (4w)'],
  ['Monthly', 'Monthly (4w)'],
]);

export const isContractFrequency = (value: unknown): value is ContractFrequency =>
  CONTRACT_FREQUENCIES.some((name) => name === value);

/** Also takes the older names that jobs and plans may still hold. */
export function normalizeContractFrequency(value: unknown): ContractFrequency | null {
  const name = typeof value === 'string' ? value.trim() : '';
  return isContractFrequency(name) ? name : (CONTRACT_FREQUENCY_ALIASES.get(name) ?? null);
}

/** The first visit is on the start day. */
export function estimateVisits(frequency: unknown, start: DayText, end: DayText): number | null {
  const days = daysBetween(start, end);
  if (!isContractFrequency(frequency) || days === null || days < 0) return null;
  return Math.floor(days / CONTRACT_FREQUENCY_DAYS[frequency]) + 1;
}

export interface PlannedVisits {
  frequency?: string | null;
  start_date?: string | null;
  total_visits?: number | null;
}

export function planLastVisit(plan: PlannedVisits): string | null {
  const frequency = normalizeContractFrequency(plan.frequency);
  const visits = plan.total_visits ?? 0;
  if (!frequency || visits < 1) return null;
  return addDays(plan.start_date, CONTRACT_FREQUENCY_DAYS[frequency] * (visits - 1));
}

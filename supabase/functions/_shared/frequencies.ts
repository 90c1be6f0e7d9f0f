/**
 * The days between two visits, under the names that the rows of repeating jobs store. The database has the same in
 * `private.frequency_days` and `private.frequency_name`.
 */
export const DAYS_BETWEEN_VISITS = {
  Daily: 1,
  Weekly: 7,
  Fortnightly: 14,
  '3 Weekly': 21,
  'Monthly (4w)': 28,
  '6 Weekly': 42,
  'Bi-Monthly (8w)': 56,
  Quarterly: 90,
  '6 Months': 180,
};

export type Frequency = keyof typeof DAYS_BETWEEN_VISITS;

export const DB_FREQUENCIES = Object.keys(DAYS_BETWEEN_VISITS) as Frequency[];

const OLD_NAMES = new Map<string, Frequency>([
  ['3 Weeks', '3 Weekly'],
  ['Bi-Monthly', 'Bi-Monthly (8w)'],
  ['6 Monthly', '6 Months'],
  ['Every 4 Weeks', 'Monthly (4w)'],
  ['Monthly', 'Monthly (4w)'],
]);

export const isFrequency = (value: unknown): value is Frequency =>
  DB_FREQUENCIES.some((name) => name === value);

/** Also takes the older names that some rows still have. Null for an unknown name or a job that doesn't repeat. */
export function normalizeFrequency(stored: unknown): Frequency | null {
  const name = typeof stored === 'string' ? stored.trim() : '';
  return isFrequency(name) ? name : (OLD_NAMES.get(name) ?? null);
}

/** Contracts and imported lists of clients count in whole weeks: a quarter has 91 days there, not 90. */
export function daysInWholeWeeks(frequency: Frequency): number {
  const days = DAYS_BETWEEN_VISITS[frequency];
  return days < 7 ? days : Math.round(days / 7) * 7;
}

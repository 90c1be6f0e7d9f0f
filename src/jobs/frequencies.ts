import { normalizeContractFrequency } from '../../supabase/functions/_shared/contracts/visits';

// How often a job repeats, under the names that its row stores.

export const PRIMARY_FREQUENCIES = ['Daily', 'Weekly', 'Fortnightly', '3 Weekly', 'Monthly (4w)'] as const;
/** What pickers show when asked for more. */
export const MORE_FREQUENCIES = ['6 Weekly', 'Bi-Monthly (8w)', 'Quarterly', '6 Months'] as const;
export const DB_FREQUENCIES = [...PRIMARY_FREQUENCIES, ...MORE_FREQUENCIES] as const;

export type Frequency = (typeof DB_FREQUENCIES)[number];

export const FREQUENCY_DAYS: Readonly<Record<Frequency, number> & Record<string, number>> = {
  Daily: 1,
  Weekly: 7,
  Fortnightly: 14,
  '3 Weekly': 21,
  'Monthly (4w)': 28,
  '6 Weekly': 42,
  'Bi-Monthly (8w)': 56,
  Quarterly: 90,
  '6 Months': 180,
  // Older names that some rows still have. To work out the days of a series' visits, call `normalizeFrequency` first:
  // the backend books a "Monthly" series every 28 days, not every 30.
  Monthly: 30,
  'Every 4 Weeks': 28,
};

/**
 * The closest frequency, or null if none is close. Imported clients may have 91 days for a quarter, or 30 for a month.
 */
export const frequencyOfDays = (days: number | null): Frequency | null =>
  DB_FREQUENCIES.find((name) => days && Math.abs(FREQUENCY_DAYS[name] - days) * 12 < days) ?? null;

/** Null for a job that doesn't repeat, and for an unknown name. */
export const normalizeFrequency: (stored: unknown) => Frequency | null = normalizeContractFrequency;

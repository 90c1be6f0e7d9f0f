import {
  DAYS_BETWEEN_VISITS,
  DB_FREQUENCIES,
  type Frequency,
  normalizeFrequency,
} from '../../supabase/functions/_shared/frequencies';

export { DB_FREQUENCIES, type Frequency, normalizeFrequency };

export const PRIMARY_FREQUENCIES = DB_FREQUENCIES.filter((name) => DAYS_BETWEEN_VISITS[name] <= 28);
/** What pickers show when asked for more. */
export const MORE_FREQUENCIES = DB_FREQUENCIES.filter((name) => DAYS_BETWEEN_VISITS[name] > 28);

export const FREQUENCY_DAYS: Readonly<Record<Frequency, number> & Record<string, number>> = {
  ...DAYS_BETWEEN_VISITS,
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

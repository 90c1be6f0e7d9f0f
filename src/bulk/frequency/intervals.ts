import { DB_FREQUENCIES, FREQUENCY_DAYS } from '@/jobs/frequencies';
import { isFrequency } from '../../../supabase/functions/_shared/frequencies';
import type { FrequencyChangeCandidate } from './types';

const TARGETS: string[] = DB_FREQUENCIES.filter((name) => name !== 'Daily');
export const TARGETS_PRIMARY = TARGETS.filter((name) => FREQUENCY_DAYS[name]! <= 56);
export const TARGETS_MORE = TARGETS.filter((name) => FREQUENCY_DAYS[name]! > 56);

/** The days between two visits. Null for old names such as "Monthly", which the server doesn't send here. */
export const intervalDays = (name: string | null | undefined): number | null =>
  isFrequency(name) || name === 'Every 4 Weeks' ? FREQUENCY_DAYS[name]! : null;

/** On a tie, the first value wins. */
export function mostCommon<T>(values: readonly T[]): T | undefined {
  const counts = new Map<T, number>();
  for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1);
  return [...counts].sort(([, a], [, b]) => b - a)[0]?.[0];
}

/** For series of the last change, suggests the frequency that they had before. */
export function suggestTarget(
  selected: readonly FrequencyChangeCandidate[],
  fromLastChange: boolean,
): string {
  if (fromLastChange) {
    const old = mostCommon(selected.map((series) => series.last_change_old_frequency).filter(Boolean));
    if (old && TARGETS.includes(old)) return old;
  }
  const usual = mostCommon(selected.map((series) => intervalDays(series.frequency) ?? 28)) ?? 0;
  return usual > 14 ? 'Fortnightly' : 'Monthly (4w)';
}

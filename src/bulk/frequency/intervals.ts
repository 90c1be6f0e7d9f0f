import { FREQUENCY_DAYS } from '@/jobs/frequencies';
import { isFrequency } from '../../../supabase/functions/_shared/frequencies';
import type { FrequencyChangeCandidate } from './types';

export const TARGETS_PRIMARY = [
  'Weekly',
  'Fortnightly',
  '3 Weekly',
  'Monthly (4w)',
  '6 Weekly',
  'Bi-Monthly (8w)',
];
export const TARGETS_MORE = ['Quarterly', '6 Months'];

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
    if (old && [...TARGETS_PRIMARY, ...TARGETS_MORE].includes(old)) return old;
  }
  const usual = mostCommon(selected.map((series) => intervalDays(series.frequency) ?? 28)) ?? 0;
  return usual > 14 ? 'Fortnightly' : 'Monthly (4w)';
}

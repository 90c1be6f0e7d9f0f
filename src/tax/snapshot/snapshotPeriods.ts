import { getDateLocale } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import { getDateRangeForPeriod, getQuarterRange, type PeriodRange, QUARTERS } from '../periods';

/** "Q3" is the third quarter of this financial year or, if that hasn't begun yet, of the last one. */
export const SNAPSHOT_PERIODS = [...QUARTERS, 'this_fy', 'last_fy', 'all'] as const;
export type SnapshotPeriod = (typeof SNAPSHOT_PERIODS)[number];

export const rangeOfPeriod = (period: SnapshotPeriod, fyStartMonth: number): PeriodRange =>
  period === 'this_fy' || period === 'last_fy' || period === 'all'
    ? getDateRangeForPeriod(period, fyStartMonth)
    : getQuarterRange(period, fyStartMonth);

/** "Q2 · 1 Oct 2026 – 31 Dec 2026" */
export function periodLabel(period: SnapshotPeriod, fyStartMonth: number, country?: string | null): string {
  const inWords = (day: Date) => day.toLocaleDateString(getDateLocale(country), { dateStyle: 'medium' });
  const { start, end } = rangeOfPeriod(period, fyStartMonth);
  const days = start ? ` · ${inWords(start)} – ${inWords(end)}` : '';
  return nameOf(period) + days;
}

function nameOf(period: SnapshotPeriod): string {
  if (period === 'this_fy') return t('tax.thisFy');
  if (period === 'last_fy') return t('tax.lastFy');
  return period === 'all' ? t('tax.allTime') : period;
}

import { formatDistance } from '@/i18n/locale';
import { t, tPlural } from '@/i18n/messages';
import type { BestDay } from '@/scheduling/bestDays';
import { formatHours } from '@/scheduling/capacity';
import type { WorkloadJob } from '@/scheduling/quickAddWorkload';
import { SAME_ADDRESS_KM } from '@/scheduling/travel';

export function weekName(index: number): string {
  if (index > 1) return t('quickAdd.weeksAhead', { count: index });
  return t(index ? 'quickAdd.nextWeek' : 'quickAdd.thisWeek');
}

/** How near the day's other work is; nothing where its places aren't known. */
export function distanceLine({ minDistKm }: Pick<BestDay, 'minDistKm'>, hasJobs: boolean): string | null {
  if (minDistKm === undefined) return hasJobs ? null : t('quickAdd.freeDay');
  if (minDistKm < SAME_ADDRESS_KM) return t('quickAdd.sameAddress');
  return t('quickAdd.closestAway', { distance: formatDistance(minDistKm) });
}

/** "3 jobs · $241 · ~2h 15m" */
export function daySummary(
  jobs: readonly Pick<WorkloadJob, 'price' | 'duration_minutes'>[],
  currencySymbol: string,
): string {
  if (!jobs.length) return t('quickAdd.noJobsBooked');
  const revenue = jobs.reduce((sum, { price }) => sum + (price || 0), 0);
  const minutes = jobs.reduce((sum, { duration_minutes }) => sum + (duration_minutes || 30), 0);
  return [
    tPlural('quickAdd.jobsBooked', jobs.length),
    revenue > 0 && `${currencySymbol}${Math.round(revenue)}`,
    `~${formatHours(minutes)}`,
  ]
    .filter(Boolean)
    .join(' · ');
}

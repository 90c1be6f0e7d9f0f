/*
 * Words for the date step: the name of a week by its distance from the current one, and a line on
 * how near a day's closest job is.
 */
import { formatDistance } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import type { BestDay } from '@/scheduling/bestDays';
import { SAME_ADDRESS_KM } from '@/scheduling/travel';

export function weekName(index: number): string {
  if (index > 1) return t('quickAdd.weeksAhead', { count: index });
  return t(index ? 'quickAdd.nextWeek' : 'quickAdd.thisWeek');
}

/** Null if the distance to the day's nearest job isn't known. */
export function distanceLine({ minDistKm }: Pick<BestDay, 'minDistKm'>, hasJobs: boolean): string | null {
  // Must come first: an undefined distance would fail the next comparison and be formatted as a
  // number.
  if (minDistKm === undefined) return hasJobs ? null : t('quickAdd.freeDay');
  if (minDistKm < SAME_ADDRESS_KM) return t('quickAdd.sameAddress');
  return t('quickAdd.closestAway', { distance: formatDistance(minDistKm) });
}

import { agreedTimeMismatch, isOfferTime, slotStartTime, timeToMinutes } from '@/seasonal/agreedTime';
import { deriveSeasonVisits, type SeasonVisits } from '@/seasonal/schedule';
import { fixedStartTime, seasonalTerms } from './derived';
import type { Wizard } from './types';

/** The visits of a new season, once its rhythm and its finish are chosen. */
export function seasonVisits(w: Wizard): SeasonVisits | null {
  const { date, frequency, finish } = w.store.get();
  return w.props.seasonalMode && frequency && finish ? deriveSeasonVisits(date, frequency, finish) : null;
}

export function seasonVisitCount(w: Wizard): number {
  const { endCondition } = w.store.get();
  const agreed = endCondition?.type === 'after_visits' ? parseInt(String(endCondition.value), 10) : 0;
  return seasonVisits(w)?.visits ?? (agreed || 0);
}

/** When the first visit begins, "09:30". */
export const seasonalBookingStartTime = (w: Wizard): string | null =>
  fixedStartTime(w) ?? slotStartTime(w.store.get().selectedSlot?.start_min);

/** The agreed start of the first visit, in minutes after midnight. */
export function agreedStartMinutes(w: Wizard): number | null {
  const time = seasonalTerms(w)?.start_time;
  return time && isOfferTime(time) ? timeToMinutes(time) : null;
}

export function agreedTimeClashes(w: Wizard): boolean {
  const agreed = agreedStartMinutes(w);
  const slot = w.store.get().selectedSlot;
  return agreed !== null && !!slot && agreedTimeMismatch(agreed, slot.start_min);
}

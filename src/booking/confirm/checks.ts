import { getBusinessToday } from '@/core/businessDay';
import { requireBusinessId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { toCents } from '@/core/money';
import { t } from '@/i18n/messages';
import { normalizeFrequency } from '@/jobs/frequencies';
import type { SeasonalQuoteTerms } from '../../../supabase/functions/_shared/invoices/seasonTerms';
import { manualTimeError, seasonalTerms, siteVisitOf } from '../derived';
import { requiredJobLength } from '@/jobs/fields/lengths';
import { agreedStartMinutes, agreedTimeClashes } from '../season';
import type { Wizard } from '../types';
import { type Booking, bookingFrom } from './booking';
import { BookingError, noUser } from './failures';
import { stopWith, type Verdict } from './stage';

/** Returns "stop" while the day is loading. Throws if an entry is missing or wrong. */
export function checkInput(w: Wizard): Booking | 'stop' {
  const { client, serviceName, dayReady, duration } = w.store.get();
  if (!client?.id) throw new BookingError(t('quickAdd.clientSelectionMissing'), 'missing_client');
  if (!serviceName.trim()) throw new BookingError(t('quickAdd.serviceNameRequiredMsg'), 'missing_service');
  const timeError = manualTimeError(w);
  if (timeError) throw new BookingError(timeError);
  if (!dayReady) {
    logger.logEvent('quickadd_next_blocked', { reason: 'schedule_not_loaded' });
    w.store.set({ bannerNotice: t('quickAdd.loadingDayConfirm') });
    return 'stop';
  }
  const businessId = requireBusinessId(noUser());
  const needsLength = !siteVisitOf(w) && !w.props.jobToReschedule;
  if (needsLength && !requiredJobLength(duration)) throw new BookingError(t('phase4.lengthRequired'));
  return bookingFrom(w, businessId, client);
}

/**
 * Stops if the chosen day has passed since, an accepted season can't be booked as it was offered, or a plain quote would
 * become a season.
 */
export function checkTerms(w: Wizard, booking: Booking): Verdict {
  const { seasonal, selectedQuoteId, selectedSlot, acknowledged } = w.store.get();
  const terms = seasonalTerms(w);
  if (!terms && hasDayPassed(w)) return stopWith(w, 'quickAdd.dateInPast');
  if (!terms) return seasonal && selectedQuoteId ? stopWith(w, 'quickAdd.seasonalTermsChanged') : 'go on';

  if (booking.date < getBusinessToday()) return stopWith(w, 'quickAdd.seasonalStartPassed');
  if (!keepsTo(terms, w, booking)) return stopWith(w, 'quickAdd.seasonalTermsChanged');
  if (agreedStartMinutes(w) !== null && typeof selectedSlot?.start_min !== 'number') {
    return stopWith(w, 'quickAdd.agreedTimePickTimedSlot');
  }
  return agreedTimeClashes(w) && !acknowledged ? stopWith(w, 'quickAdd.agreedTimeChoose') : 'go on';
}

/** Phones can keep the wizard open overnight. A day that was past already when it was chosen is what the owner wants. */
function hasDayPassed(w: Wizard): boolean {
  const { date, dateChosenOn } = w.store.get();
  return date >= dateChosenOn && date < getBusinessToday();
}

function keepsTo(terms: SeasonalQuoteTerms, w: Wizard, { date, job }: Booking): boolean {
  const { serviceName, frequency, endCondition, billingDay } = w.store.get();
  return (
    date === terms.start_date &&
    serviceName === terms.service_type &&
    frequency === normalizeFrequency(terms.frequency) &&
    toCents(job.price) === terms.visit_price_cents &&
    endCondition?.type === 'after_visits' &&
    Number(endCondition.value) === terms.total_visits &&
    billingDay === terms.billing_day
  );
}

import { toastUnlessNotice } from '@/core/dialogs';
import { logger } from '@/core/logging/logger';
import { shortDay, weekdayAndDate } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import { notifyCrewI18n } from '@/core/notices';
import { storage } from '@/platform/storage';
import { siteVisitOf } from '../derived';
import { crewJobAdded } from '../outcomes';
import { seasonalBookingStartTime } from '../season';
import type { Wizard } from '../types';
import type { Booking } from './booking';

const FIRST_JOB_KEY = 'tavrel_first_job_created';

/** Calls `onSuccess`. After booking a site visit, the wizard shows a last page first. */
function completeBooking(w: Wizard, day: string): void {
  // Once the wizard is closed, nobody can tap Done on that page.
  if (!siteVisitOf(w) || !w.isOpen()) return w.props.onSuccess();
  const when = [weekdayAndDate(day, getDateLocale()), seasonalBookingStartTime(w)].filter(Boolean).join(', ');
  w.store.set({ siteVisitDone: { when }, quoteStage: 'visit_done' });
}

/** Calls `onJobBooked`, then logs the phone's first job. */
async function markFirstJobCreated(
  w: Wizard,
  offline: boolean,
  jobId?: string,
  day = w.store.get().date,
): Promise<void> {
  const { client, seasonal } = w.store.get();
  try {
    if (!w.props.jobToReschedule) w.props.onJobBooked?.(day, jobId);
    if (await storage.get(FIRST_JOB_KEY)) return;
    await storage.set(FIRST_JOB_KEY, '1');
    logger.logEvent('first_job_created', { clientId: client?.id, isSeasonal: seasonal, offline });
  } catch {
    // The job is booked all the same.
  }
}

export function reportBooking(w: Wizard, jobId: string, day: string, how: 'saved' | 'queued'): void {
  if (!w.props.jobToReschedule) {
    // If the owner closed this wizard and opened a new one during the save, `onJobBooked` does nothing. This toast
    // tells them instead.
    if (how === 'saved' && !w.isOpen()) toastBookedFor(day);
    void markFirstJobCreated(w, how === 'queued', jobId, day);
  }
  completeBooking(w, day);
}

export function toastBookedFor(day: string): void {
  const date = shortDay(day);
  toastUnlessNotice(t('quickAdd.bookedFor', { date }), { variant: 'success' });
}

export function tellCrew({ job, client, serviceLabel, date }: Booking): void {
  if (!job.assigned_to) return;
  notifyCrewI18n(job.assigned_to, crewJobAdded(client.name, serviceLabel, date), { screen: 'OperatorHome' });
}

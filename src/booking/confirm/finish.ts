import { logger } from '@/core/logging/logger';
import { generateNextJob } from '@/jobs/series/laterVisits';
import { siteVisitOf } from '../derived';
import { keepDraft } from '../opening/draftSaving';
import type { Wizard } from '../types';
import type { Booking } from './booking';
import { reportBooking, tellCrew } from './ending';
import type { Placement } from './placement';
import { receiptFor, type BookingWritten } from './receipt';
import { finishSavedBooking, rememberSavedBooking } from './savedBooking';

/** Finishes the booking of a saved job. The receipt is stored first, in case of an interruption. */
export async function finishBooking(
  w: Wizard,
  booking: Booking,
  place: Placement,
  written: BookingWritten,
): Promise<void> {
  const isNew = !w.props.jobToReschedule;
  const receipt = receiptFor(w, booking, place, written);
  await rememberSavedBooking(w, receipt);
  await keepDraft(w);
  if (isNew) await growSeries(booking, receipt.jobId);
  await finishSavedBooking(w, receipt, booking.businessId);

  if (isNew) tellCrew({ ...booking, date: receipt.date });
  logCreated(w, booking);
  reportBooking(w, receipt.jobId, receipt.date, 'saved');
}

/**
 * Makes sure that the later visits are booked. The database already books them with the first visit, so a failure is
 * only logged.
 */
async function growSeries({ businessId, client, job }: Booking, id: string): Promise<void> {
  try {
    await generateNextJob(businessId, { id, clientId: client.id, frequency: job.frequency });
  } catch (failure) {
    console.warn('Growing the new series failed:', failure);
  }
}

function logCreated(w: Wizard, { client, series }: Booking): void {
  const { frequency, isOneOff, lines, seasonal } = w.store.get();
  logger.logEvent('job_created', {
    clientId: client.id,
    frequency: frequency ?? (isOneOff ? 'one_off' : null),
    lineCount: lines.length,
    seriesChoice: series?.choice ?? (series?.shown ? 'none' : null),
    seriesCheck: series?.state ?? null,
    isSeasonal: seasonal,
    isReschedule: !!w.props.jobToReschedule,
    isSiteVisit: !!siteVisitOf(w),
  });
}

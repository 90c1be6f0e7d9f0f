/*
 * Finishes or gives up a booking that was interrupted after it was sent. A stored receipt goes
 * straight to `finishSavedBooking`, while a stored season request is sent again first and its
 * answer turned into such a receipt. Clearing removes the records one by one, after a
 * confirmation. The season and clearing paths run inside `whileSaving`, ignore a press while a
 * save is running, and put failures into the wizard's step message. If the wizard was opened for
 * other work, finishing the old booking restarts it instead of reporting success.
 */
import { confirmDialog, toast } from '@/core/dialogs';
import { getClient } from '@/core/backend/state';
import { seasonalRejectionCopy } from '@/core/dbErrors';
import { getCachedBusinessId, requireBusinessId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { dataOf, withTimeout } from '@/core/net';
import { t } from '@/i18n/messages';
import { generateNextJob } from '@/jobs/series/laterVisits';
import { visitDate } from '@/seasonal/format';
import { isOpenedForOtherWork, restartWizard } from '../opening/opening';
import { rememberOrderReceipt } from '../outcomes';
import { clearQuickAddDraft } from '../records/draft';
import { clearQuickAddOrderReceipt, type QuickAddOrderReceipt } from '../records/orderReceipt';
import { NEW_JOB_PLACEHOLDER, type PendingSeasonalBooking } from '../records/pendingSeasonal';
import { whileSaving } from '../saving';
import type { Wizard } from '../types';
import { reportBooking, toastBookedFor } from './ending';
import { noUser, recoveryAfter, requireSameBusiness, unfinishedMessage } from './failures';
import {
  dropSeasonalRequest,
  finishSavedBooking,
  RECORD_MS,
  rememberSavedBooking,
  removeBookedNote,
  tellNoteBooked,
} from './savedBooking';
import { dropRejectedRequest, submitSeasonalRequest } from './seasonalRequest';

// What the owner can do about an interrupted booking.

const READ_MS = 8000;

/** The "Retry saved booking" button. */
export async function retrySavedBooking(w: Wizard, receipt: QuickAddOrderReceipt): Promise<void> {
  // Read before the first await, so that it describes the wizard as it was when the button was
  // pressed.
  const isForOtherWork = isOpenedForOtherWork(w);
  await finishSavedBooking(w, receipt, requireBusinessId(noUser()));
  if (!isForOtherWork) return reportBooking(w, receipt.jobId, receipt.date, 'saved');
  toastBookedFor(receipt.date);
  restartWizard(w);
}

/** "Check booking": sends the stored request for a season again, and finishes the booking that the server returns. */
export async function recoverSeasonalBooking(w: Wizard): Promise<void> {
  const { pendingSeasonal: pending, saving, recoveryLoad } = w.store.get();
  if (!pending || saving || recoveryLoad !== 'ready') return;
  // A request stored for another business must not be sent under the current one.
  if (pending.booking.p_user_id !== getCachedBusinessId())
    return w.store.set({ stepMessage: t('quickAdd.noUser') });

  await whileSaving(w, async () => {
    // Clearing stays blocked during the attempt. After a failure, `recoveryAfter` decides anew
    // whether it is offered.
    w.store.set({ stepMessage: null, recoveryDismissable: false });
    try {
      await resubmit(w, pending);
    } catch (failure) {
      w.store.set({ stepMessage: unfinishedMessage(failure, w.store.get()), ...recoveryAfter(failure) });
    }
  });
}

async function resubmit(w: Wizard, pending: PendingSeasonalBooking): Promise<void> {
  const isForOtherWork = isOpenedForOtherWork(w);
  const answer = await submitSeasonalRequest(pending);
  // A rejection is a definite answer, unlike a thrown failure, so the stored request is dropped
  // and not kept for another try. The notice is set after the restart, which might otherwise wipe
  // it.
  if (!answer.success) {
    await dropRejectedRequest(w, pending);
    if (isForOtherWork) restartWizard(w);
    return w.store.set({ bannerNotice: seasonalRejectionCopy(answer.reason) });
  }

  const receipt = seasonReceipt(pending, answer.job_id);
  // `rememberSavedBooking` takes the wizard to its time step, which shows this day.
  w.store.set({ date: receipt.date });
  // The receipt is kept before the remaining steps, so a failure in one of them leaves a booking
  // that can still be finished.
  await rememberSavedBooking(w, receipt);
  // The first visit is already booked, so trouble with the later ones is only logged and doesn't
  // stop the finish.
  await growSeason(pending, receipt.jobId).catch(() =>
    logger.logEvent('seasonal_recovery_recurrence_pending'),
  );
  await finishSavedBooking(w, receipt, receipt.businessId);
  toast(t('firstRun.seasonalRecovered', { date: visitDate(receipt.date) }));
  if (isForOtherWork) restartWizard(w);
  else w.props.onSuccess();
}

/**
 * Puts the real job id where the request had a placeholder: for job "x", the list "a",
 * placeholder, "b" becomes "a", "x", "b". Without a list, the receipt names just the job, and
 * `preserveCurrentOrder` defaults to true, so the day keeps its order.
 */
function seasonReceipt(pending: PendingSeasonalBooking, jobId: string): QuickAddOrderReceipt {
  const { booking, orderedJobIds, preserveCurrentOrder = !orderedJobIds, requestId } = pending;
  return {
    businessId: booking.p_user_id,
    jobId,
    date: booking.p_start_date,
    orderedIds: orderedJobIds?.map((id) => (id === NEW_JOB_PLACEHOLDER ? jobId : id)) ?? [jobId],
    preserveCurrentOrder,
    seasonalRequestId: requestId,
  };
}

/** Makes sure that the later visits are booked, unless they have no length: their days would look free. */
async function growSeason({ booking }: PendingSeasonalBooking, id: string): Promise<void> {
  const { p_user_id: businessId, p_client_id: clientId, p_frequency: frequency } = booking;
  // A length of 0 counts as missing too, so the stored job is asked. If the request says 45,
  // nothing is read.
  const minutes = booking.p_first_job.duration_minutes || (await fetchJob(businessId, id))?.duration_minutes;
  if (minutes && minutes > 0) await generateNextJob(businessId, { id, clientId, frequency });
  else logger.logEvent('seasonal_recovery_missing_length');
}

const fetchJob = (businessId: string, id: string) =>
  dataOf(
    getClient().from('jobs').select('duration_minutes').eq('id', id).eq('user_id', businessId).maybeSingle(),
    READ_MS,
  );

/** "Clear this recovery": gives up a receipt that can't be finished. No job, series or quote is changed. */
export async function dismissSavedBookingRecovery(w: Wizard): Promise<void> {
  const { recoveryDismissable, orderReceipt: receipt, saving } = w.store.get();
  if (!recoveryDismissable || !receipt || saving) return;
  if (receipt.businessId !== getCachedBusinessId()) return w.store.set({ stepMessage: t('quickAdd.noUser') });

  await whileSaving(w, async () => {
    try {
      const isAgreed = await confirmDialog({
        title: t('quickAdd.recoveryDismissTitle'),
        message: t('quickAdd.recoveryDismissBody'),
        confirmText: t('quickAdd.recoveryDismiss'),
        cancelText: t('common.cancel'),
      });
      // The wizard may have been closed while the dialog was open. Then nothing is cleared, even
      // if the owner agreed.
      if (isAgreed && w.isOpen()) await giveUp(w, receipt);
    } catch (failure) {
      // `recoveryDismissable` isn't touched here, so clearing can be tried again after a failure.
      w.store.set({ stepMessage: unfinishedMessage(failure, w.store.get()) });
    }
  });
}

/**
 * The stored receipt is cleared after the note, the season request and the draft. If one of these
 * writes fails, the receipt is still there and the recovery can be repeated.
 */
async function giveUp(w: Wizard, receipt: QuickAddOrderReceipt): Promise<void> {
  const { businessId, jobId, seasonalRequestId } = receipt;
  // Checked again before each write, because the member or the wizard's receipt may have changed
  // during the previous await.
  function whileHeld(write: () => Promise<void>): Promise<void> {
    requireSameBusiness(businessId);
    if (w.store.get().orderReceipt?.jobId !== jobId) throw noUser();
    return write();
  }

  // Looked up before anything is removed: if this read throws, all records are still in place.
  const noteId = await bookedNoteOf(w, receipt);
  if (noteId) await whileHeld(() => removeBookedNote(noteId));
  if (seasonalRequestId) await whileHeld(() => dropSeasonalRequest(w, businessId, seasonalRequestId));
  await whileHeld(() => withTimeout(clearQuickAddDraft(true), RECORD_MS));
  await whileHeld(() => withTimeout(clearQuickAddOrderReceipt(businessId, jobId), RECORD_MS));
  // The wizard's own state follows only once the stored records are gone, so the two don't
  // disagree after a failed write.
  w.store.set({ pendingSeasonal: null });
  rememberOrderReceipt(w, null);
  if (noteId) await tellNoteBooked(w, noteId);
  w.props.onClose();
}

/** The id of the offline note to remove. If the job is gone, the note stays, to be booked again. */
async function bookedNoteOf(w: Wizard, { businessId, jobId, bushNoteId }: QuickAddOrderReceipt) {
  // The note also stays if the finish failed for a reason other than a refusal. The job is then
  // not even looked up.
  if (!bushNoteId || w.store.get().finalizationFailure !== 'refused') return null;
  return (await fetchJob(businessId, jobId)) ? bushNoteId : null;
}

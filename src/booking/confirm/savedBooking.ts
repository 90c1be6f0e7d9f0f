import { longToast, toast } from '@/core/dialogs';
import { logger } from '@/core/logging/logger';
import { withTimeout } from '@/core/net';
import { withAuthRetry } from '@/core/session';
import { t } from '@/i18n/messages';
import { reanchorSeries } from '@/jobs/series/reanchor';
import { isQuoteAlreadyBookedError, recordQuoteBooked } from '@/invoicing/quotes/quoteBookings';
import { deleteNote } from '../notes/journal';
import { rememberOrderReceipt } from '../outcomes';
import { applyQuickAddBookingOrder } from '../records/dayOrder';
import { clearDraftOfBooking } from '../records/draft';
import {
  clearQuickAddOrderReceipt,
  type QuickAddOrderReceipt,
  SavedBookingFinalizationRefusedError,
  saveQuickAddOrderReceipt,
} from '../records/orderReceipt';
import { clearPendingSeasonalBooking } from '../records/pendingSeasonal';
import type { Wizard } from '../types';
import { BookingError, noUser, requireSameBusiness } from './failures';

/** The timeout for reading, saving or clearing a record on the phone. */
export const RECORD_MS = 5000;

/** Once the receipt is stored, a failure or a restart leads to finishing this booking, not to booking it again. */
export async function rememberSavedBooking(w: Wizard, receipt: QuickAddOrderReceipt): Promise<void> {
  requireSameBusiness(receipt.businessId);
  rememberOrderReceipt(w, receipt);
  await withTimeout(saveQuickAddOrderReceipt(receipt), RECORD_MS);
}

/** Runs the steps that must follow the saving of the job, then removes the receipt. Each step can be repeated. */
export async function finishSavedBooking(
  w: Wizard,
  receipt: QuickAddOrderReceipt,
  businessId: string,
): Promise<void> {
  const { jobId, bushNoteId, seasonalRequestId } = receipt;
  if (receipt.businessId !== businessId) throw noUser();
  requireSameBusiness(businessId);

  await letSeriesFollow(w, receipt);
  const { positionChanged } = await withAuthRetry(() => applyQuickAddBookingOrder(receipt, businessId));
  requireSameBusiness(businessId);
  await linkQuote(receipt);
  if (bushNoteId) await removeBookedNote(bushNoteId);
  if (seasonalRequestId) await dropSeasonalRequest(w, businessId, seasonalRequestId);
  await withTimeout(clearQuickAddOrderReceipt(businessId, jobId), RECORD_MS);
  rememberOrderReceipt(w, null);
  // `autosaveDraft` does this too, but not once the screen is unmounted.
  void clearDraftOfBooking(jobId);

  if (bushNoteId) await tellNoteBooked(w, bushNoteId);
  if (positionChanged) toast(t('quickAdd.jobSavedPositionUncertain'));
}

async function letSeriesFollow(w: Wizard, { reanchor, ...rest }: QuickAddOrderReceipt): Promise<void> {
  if (!reanchor) return;
  if ((await reanchorSeries(reanchor)) === 'refused') {
    throw new SavedBookingFinalizationRefusedError(t('quickAdd.savedBookingChanged'));
  }
  await rememberSavedBooking(w, rest);
}

/** Never throws: the job is booked, even if it can't be linked to its quote. */
async function linkQuote({ businessId, jobId, quoteId, quoteLinked }: QuickAddOrderReceipt): Promise<void> {
  if (!quoteId || quoteLinked) return;
  try {
    await recordQuoteBooked({ jobId, quoteId, businessId });
  } catch (failure) {
    const reason = isQuoteAlreadyBookedError(failure) ? 'already_booked' : 'other';
    logger.logEvent('quote_booking_link_incomplete', { reason });
    longToast(t('quickAdd.quoteLinkIncomplete'));
  }
}

export async function removeBookedNote(noteId: string): Promise<void> {
  try {
    await deleteNote(noteId);
  } catch {
    throw new BookingError(t('bush.deleteAfterSaveFailed'));
  }
}

export async function tellNoteBooked(w: Wizard, noteId: string): Promise<void> {
  try {
    await w.props.onBushJobSaved?.(noteId);
  } catch {
    // The note is already deleted, so a failure of `onBushJobSaved` doesn't matter.
  }
}

export async function dropSeasonalRequest(w: Wizard, businessId: string, requestId: string): Promise<void> {
  await withTimeout(clearPendingSeasonalBooking(businessId, requestId), RECORD_MS);
  w.store.set({ pendingSeasonal: null });
}

import { toastError } from '@/core/dialogs';
import { logger } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import { isPlaceUnread, loadChosenPlace } from '../chosenPlace';
import { readIsOnline } from '@/core/connection';
import { whileSaving } from '../saving';
import type { Wizard } from '../types';
import { checkAutopayLimit } from './autopayLimit';
import type { Booking } from './booking';
import { checkInput, checkTerms } from './checks';
import { saveClientNote } from './clientNote';
import { checkDay } from './dayCheck';
import {
  BookingError,
  notSavedMessage,
  reasonCodeOf,
  recoveryAfter,
  requireSameBusiness,
  unfinishedMessage,
} from './failures';
import { finishBooking } from './finish';
import { renewJobIdForOtherWork, writeNewJob } from './newJob';
import { type Placement, placementIn } from './placement';
import { isClientUnsynced, queueBooking } from './queueing';
import { checkQuote } from './quoteCheck';
import type { BookingWritten } from './receipt';
import { retrySavedBooking } from './recovery';
import { rescheduleVisit } from './reschedule';
import { isSeason, writeSeason } from './seasonalRequest';
import { checkOrMoveSeries } from './seriesCheck';

/** Saves the entered booking, or runs the remaining steps of one that was interrupted. */
export async function handleConfirm(w: Wizard): Promise<void> {
  const { store } = w;
  store.set({ stepMessage: null, bannerNotice: null });
  const { saving, recoveryLoad, seriesMoveNeedsReview, orderReceipt } = store.get();
  if (saving || !w.isOpen()) return;
  if (recoveryLoad !== 'ready') return store.set({ stepMessage: t('quickAdd.jobOrderRecoveryUnavailable') });
  if (seriesMoveNeedsReview) return store.set({ stepMessage: t('quickAdd.seriesMoveNeedsReview') });

  await whileSaving(w, async () => {
    store.set({ recoveryDismissable: false, finalizationFailure: null });
    try {
      await (orderReceipt ? retrySavedBooking(w, orderReceipt) : book(w));
    } catch (failure) {
      showFailure(w, failure);
    }
  });
}

async function book(w: Wizard): Promise<void> {
  if (isPlaceUnread(w)) await loadChosenPlace(w);
  const booking = checkInput(w);
  if (booking === 'stop' || checkTerms(w, booking) === 'stop') return;

  const isOnline = await readIsOnline();
  if ((await checkDay(w, booking, isOnline)) === 'stop') return;
  const place = placementIn(w.store.get());
  if (isOnline && (await checkQuote(w, booking)) === 'stop') return;
  if ((await saveClientNote(w, booking)) === 'stop') return;
  if ((await checkOrMoveSeries(w, booking, place)) === 'stop') return;
  if (isOnline && (await checkAutopayLimit(booking)) === 'stop') return;

  const written = await write(w, booking, place, isOnline);
  if (written !== 'stop') await finishBooking(w, booking, place, written);
}

async function write(
  w: Wizard,
  booking: Booking,
  place: Placement,
  isOnline: boolean,
): Promise<BookingWritten | 'stop'> {
  const mustWait = !isOnline || (await isClientUnsynced(booking));
  await renewJobIdForOtherWork(w, booking);
  requireSameBusiness(booking.businessId);
  if (w.props.jobToReschedule) {
    if (!isOnline) throw new BookingError(t('quickAdd.reschedulingRequiresSignal'));
    return rescheduleVisit(w, place);
  }
  if (mustWait) return queueBooking(w, booking, place, isOnline);
  return isSeason(w) ? writeSeason(w, booking, place) : writeNewJob(w, booking, place);
}

function showFailure(w: Wizard, failure: unknown): void {
  logger.logEvent('quickadd_submit_fail', { reasonCode: reasonCodeOf(failure) });
  const state = w.store.get();
  const { orderReceipt, pendingSeasonal } = state;
  const stepMessage =
    orderReceipt || pendingSeasonal ? unfinishedMessage(failure, state) : notSavedMessage(failure);
  w.store.set({ stepMessage, ...recoveryAfter(failure) });
  // Without this, an owner who has closed the wizard would think the job is booked.
  if (!w.isOpen()) toastError(orderReceipt ? t('quickAdd.jobOrderSavedNeedsRetry') : stepMessage);
}

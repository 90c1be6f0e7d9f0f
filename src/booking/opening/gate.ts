import { confirmDialog, toastError } from '@/core/dialogs';
import { humanizeDbError } from '@/core/dbErrors';
import { requireBusinessId } from '@/core/identity';
import { withTimeout } from '@/core/net';
import { t } from '@/i18n/messages';
import { noUser, requireSameBusiness } from '../confirm/failures';
import { clearUnreadableOrderReceipt, loadQuickAddOrderReceipt } from '../records/orderReceipt';
import {
  clearUnreadablePendingSeasonalBooking,
  loadPendingSeasonalBooking,
} from '../records/pendingSeasonal';
import { savesEnded } from '../saving';
import type { QuickAddProps, Wizard, WizardState } from '../types';
import { applyDraft, findBookedDraft } from './draftOffer';
import { READ_MS } from './openingData';

const CLEAR_MS = 5000;

/** What an earlier booking has left unfinished on this phone. */
type Leftovers = NonNullable<WizardState['leftovers']>;

/**
 * Shows the steps once the phone's records of earlier bookings are read. Returns false if that fails or the wizard
 * closes.
 */
export async function openStepsWhenReady(
  w: Wizard,
  firstStep: Promise<Partial<WizardState>>,
  isCurrent: () => boolean,
): Promise<boolean> {
  w.store.set({ recoveryLoad: 'loading', recoveryDismissable: false, stepMessage: null });
  try {
    await savesEnded();
    const stored = await readLeftovers(w.props);
    const { draftEligible, draftOfferPending } = w.store.get();
    // The job of the stored draft may already be saved. Check this even if the owner won't be offered that draft: the
    // new booking's draft will overwrite it, and the job's id with it.
    const isClear = !stored.orderReceipt && !stored.pendingSeasonal;
    const booked = isClear && draftEligible ? await findBookedDraft() : null;
    const found = booked ? { ...stored, orderReceipt: booked.draft.orderReceipt ?? null } : stored;
    const start = found.orderReceipt ? { date: found.orderReceipt.date } : await firstStep;
    if (!isCurrent()) return false;

    w.store.set({ ...start, ...found, leftovers: found });
    if (booked && draftOfferPending) applyDraft(w, booked.draft, booked.plan);
    const stepMessage = w.store.get().orderReceipt && t('quickAdd.jobOrderSavedNeedsRetry');
    w.store.set({ recoveryLoad: 'ready', stepMessage });
    return true;
  } catch {
    if (isCurrent())
      w.store.set({ recoveryLoad: 'error', stepMessage: t('quickAdd.jobOrderRecoveryUnavailable') });
    return false;
  }
}

async function readLeftovers({
  startAsQuote,
  jobToReschedule,
  extraForInvoice,
}: QuickAddProps): Promise<Leftovers> {
  if (startAsQuote) return { orderReceipt: null, pendingSeasonal: null };
  const businessId = requireBusinessId(noUser());
  const [orderReceipt, pendingSeasonal] = await withTimeout(
    Promise.all([
      loadQuickAddOrderReceipt(businessId),
      jobToReschedule || extraForInvoice ? null : loadPendingSeasonalBooking(businessId),
    ]),
    READ_MS,
  );
  requireSameBusiness(businessId);
  return { orderReceipt, pendingSeasonal };
}

/** Asks, then removes the records that can't be read. Returns whether they were removed. */
export async function clearUnreadableRecords(): Promise<boolean> {
  const isAgreed = await confirmDialog({
    title: t('quickAdd.recoveryDismissTitle'),
    message: t('quickAdd.recoveryUnreadableBody'),
    confirmText: t('quickAdd.recoveryDismiss'),
    cancelText: t('common.cancel'),
  });
  if (!isAgreed) return false;
  try {
    const businessId = requireBusinessId(noUser());
    await withTimeout(
      Promise.all([
        clearUnreadableOrderReceipt(businessId),
        clearUnreadablePendingSeasonalBooking(businessId),
      ]),
      CLEAR_MS,
    );
    return true;
  } catch (failure) {
    toastError(humanizeDbError(failure, t('quickAdd.jobOrderRecoveryUnavailable')));
    return false;
  }
}

import { humanizeDbError } from '@/core/dbErrors';
import { getCachedBusinessId } from '@/core/identity';
import { DataError, isOfflineFailure } from '@/core/net';
import { t, tInEnglish } from '@/i18n/messages';
import { QuoteBookingRefusedError } from '@/invoicing/quotes/quoteBookings';
import { friendlyError } from '../outcomes';
import { MissingSavedBookingError, SavedBookingFinalizationRefusedError } from '../records/orderReceipt';
import type { WizardState } from '../types';

/** A failure whose message can be shown to the owner. */
export class BookingError extends Error {
  override name = 'BookingError';
  /** For the log. */
  readonly reasonCode: string;

  constructor(message: string, reasonCode = 'other') {
    super(message);
    this.reasonCode = reasonCode;
  }
}

/** In English, as `humanizeDbError` looks for that text. */
export const noUser = () => new Error(tInEnglish('quickAdd.noUser'));

/** Call after each wait: somebody else may have signed in. */
export function requireSameBusiness(businessId: string): void {
  if (getCachedBusinessId() !== businessId) throw noUser();
}

/** Whether the write may have succeeded. After a gateway's 502, for instance, nobody knows. */
export const isUnanswered = (failure: unknown): boolean =>
  isOfflineFailure(failure) || (failure instanceof DataError && (failure.status ?? 0) >= 500);

export const moveUnconfirmed = () => new BookingError(t('quickAdd.moveUnconfirmed'), 'network');

const textOf = (failure: unknown): string => (failure instanceof Error ? failure.message : '');

export function reasonCodeOf(failure: unknown): string {
  if (failure instanceof BookingError) return failure.reasonCode;
  const text = textOf(failure).toLowerCase();
  if (text.includes('schedule data not loaded')) return 'schedule_not_loaded';
  if (text.includes('helper')) return 'helper_constraint';
  if (isOfflineFailure(text)) return 'network';
  return text.includes('no user') ? 'no_user' : 'other';
}

/** Lets the owner give up a booking that no retry can finish. */
export function recoveryAfter(
  failure: unknown,
): Pick<WizardState, 'recoveryDismissable' | 'finalizationFailure'> {
  if (failure instanceof SavedBookingFinalizationRefusedError) {
    return { recoveryDismissable: true, finalizationFailure: 'refused' };
  }
  const isMissing = failure instanceof MissingSavedBookingError;
  return { recoveryDismissable: isMissing, finalizationFailure: isMissing ? 'missing' : null };
}

const isInOwnersWords = (failure: unknown): failure is Error =>
  failure instanceof BookingError ||
  failure instanceof QuoteBookingRefusedError ||
  failure instanceof SavedBookingFinalizationRefusedError;

/** The message for a booking that is, or may be, saved. It must not suggest booking again. */
export function unfinishedMessage(failure: unknown, { orderReceipt }: WizardState): string {
  if (isInOwnersWords(failure)) return failure.message;
  if (!isUnanswered(failure)) return humanizeDbError(failure);
  // `humanizeDbError` may say that nothing was changed, but the booking may be saved.
  return t(orderReceipt ? 'quickAdd.jobOrderSavedNeedsRetry' : 'common.dbErrServerUnreachable');
}

export function notSavedMessage(failure: unknown): string {
  if (isInOwnersWords(failure)) return failure.message;
  const text = textOf(failure);
  if (text === t('common.offlineSaveFailed')) return t('quickAdd.offlineBookingNotSaved');
  return friendlyError(text || t('quickAdd.unknownError'));
}

import { isOfflineFailure } from '@/core/net';
import { isAuthError } from '@/core/session';

/** The backend wasn't reached, or the sign-in has lapsed: the change can wait on the phone. */
export const canWait = (failure: unknown): boolean => isOfflineFailure(failure) || isAuthError(failure);

/** For the log. */
export const reasonOf = (failure: unknown): string =>
  (failure instanceof Error ? failure.message : String(failure)).slice(0, 80);

/** A save has ended at the AutoPay limit. Its message is for the user. */
export class LimitNotSaved extends Error {}

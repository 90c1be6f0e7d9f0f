import { confirmDialog, type ConfirmRequest } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { type ComposerResult, type ComposerStore, type Draft, STEP } from './types';

// What `sendEmail` and `sendTexts` share.

/** A dialog that fails counts as declined. */
export const confirmSend = (store: ComposerStore, request: ConfirmRequest): Promise<boolean> =>
  confirmDialog(request).catch(() => {
    store.set({ error: t('phase6.sendFailed') });
    return false;
  });

export const emptyResult = (draft: Draft): ComposerResult => ({
  unreachable: draft.unreachableCount,
  ownWords: null,
  isBookingEmail: draft.isBookingMode,
  queued: 0,
  unconfirmed: 0,
  notQueued: 0,
  recentlyNotified: 0,
  opened: 0,
  serverSent: 0,
  serverScheduled: 0,
  serverHeld: 0,
  serverWaiting: 0,
  serverNextDay: 0,
  serverRefused: {},
});

export const showResult = (store: ComposerStore, result: ComposerResult): void =>
  store.set({ result, step: STEP.result, send: 'spent' });

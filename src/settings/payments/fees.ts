/*
 * Changes who pays the card fees for the whole business, after a confirmation. Both exported
 * functions go through `changeForAll`, which does the saving and reports failures, so they differ
 * in what surrounds it. `absorbCardFees` also moves the default for future clients and takes it
 * back if the change doesn't happen, while `applyFeesToAll` only brings existing clients in line
 * and confirms with a toast.
 */
import { confirmDialog, toast, toastError } from '@/core/dialogs';
import { getCachedBusinessId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { messageOf } from '@/core/net';
import { t } from '@/i18n/messages';
import type { SettingsStore } from '../types';
import { savePassFeesForAll } from './feesData';

/** Returns whether it worked. If not, the owner is told. */
async function changeForAll(userId: string, passes: boolean): Promise<boolean> {
  try {
    // The signed-in user's id stands in for the business's only when no business id is cached.
    await savePassFeesForAll(getCachedBusinessId() ?? userId, passes);
    return true;
  } catch (failure) {
    logger.logError('pass_fees_failed', undefined, messageOf(failure));
    toastError(t('settings.updateFeesFailed'));
    return false;
  }
}

/** Has the business pay the card fees of all present and future clients, if the owner confirms. */
export async function absorbCardFees(
  userId: string,
  setProfile: SettingsStore['editProfile'],
): Promise<'cancelled' | 'failed' | 'done'> {
  const setDefault = (default_pass_fees: boolean) => setProfile((old) => ({ ...old, default_pass_fees }));
  // Set before the question, so the form shows the new choice while the dialog is open.
  setDefault(false);
  const isSure = await confirmDialog({
    title: t('settings.absorbFeesAllTitle'),
    message: t('settings.absorbFeesAllBody'),
    confirmText: t('settings.absorbFeesAllConfirm'),
    destructive: true,
  });
  // A declined dialog ends the condition early, so no request is sent.
  if (isSure && (await changeForAll(userId, false))) return 'done';
  // Restores a fixed true, not a remembered value, so this may only be called while the default is
  // to pass fees on.
  setDefault(true);
  return isSure ? 'failed' : 'cancelled';
}

/** Gives existing clients the same fee setting as new ones. Asks first. */
export async function applyFeesToAll(userId: string, passes: boolean): Promise<void> {
  const isSure = await confirmDialog(
    passes
      ? {
          title: t('settings.passFeesAllTitle'),
          message: t('settings.passFeesAllBody'),
          confirmText: t('settings.passFeesAllConfirm'),
        }
      : {
          title: t('settings.absorbFeesAllTitle'),
          message: t('settings.absorbFeesLinkBody'),
          confirmText: t('settings.absorbFeesAllConfirm'),
          destructive: true,
        },
  );
  // Stays silent after a failure, since `changeForAll` has already shown an error.
  if (!isSure || !(await changeForAll(userId, passes))) return;
  toast(t(passes ? 'settings.feesUpdateDonePass' : 'settings.feesUpdateDoneAbsorb'));
}

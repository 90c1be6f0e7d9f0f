import { confirmDialog } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { checkDeviceOwner } from '@/platform/biometrics';
import type { OwnerCheck } from '@/platform/biometrics/types';

/** Whether the phone is in its owner's hands. It never fails. */
export const confirmWithBiometrics = (prompt: string): Promise<OwnerCheck> =>
  checkDeviceOwner({ prompt, cancel: t('common.cancel') }).catch(() => 'unavailable');

/** Whether a client's saved card may be charged now. A phone without a lock can only ask. */
export async function confirmCharge(prompt = t('invoiceWizard.confirmChargeTitle')): Promise<boolean> {
  const check = await confirmWithBiometrics(prompt);
  if (check !== 'unavailable') return check === 'passed';
  return confirmDialog({
    title: t('invoiceWizard.confirmChargeTitle'),
    message: t('invoiceWizard.noScreenLockBody'),
    confirmText: t('term.charge'),
    destructive: true,
  });
}

import { confirmDialog } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { checkDeviceOwner } from '@/platform/biometrics';
import type { OwnerCheck } from '@/platform/biometrics/types';

/** Asks for the phone owner's fingerprint, face or code. Never throws. */
export const confirmWithBiometrics = (prompt: string): Promise<OwnerCheck> =>
  checkDeviceOwner({ prompt, cancel: t('common.cancel') }).catch(() => 'unavailable');

/** Confirms a charge by the phone's screen lock, or by a dialog if it has none. */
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

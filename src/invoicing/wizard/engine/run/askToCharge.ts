import { confirmDialog } from '@/core/dialogs';
import { round2Money, amountWithCents } from '@/core/money';
import { t } from '@/i18n/messages';
import { getCurrencySymbol } from '@/i18n/tax';
import { confirmCharge } from '@/payments/confirmCharge';
import { usualLimit } from '../../../../../supabase/functions/_shared/billing/autopayLimit';
import type { ChargeHold, WizardClient, WizardProfile } from '../types';

/** The questions before a charge. Null when it may start. */
export async function askToCharge(
  clientPays: number,
  client: WizardClient | null | undefined,
  profile: WizardProfile,
): Promise<ChargeHold | null> {
  // A sum of prices can lie a hair above the limit that it equals.
  const total = round2Money(clientPays);
  const isConfirmed = await confirmDialog({
    title: t('invoiceWizard.confirmChargeTitle'),
    message: t('invoiceWizard.confirmChargeBody', {
      symbol: getCurrencySymbol(profile.country),
      amount: amountWithCents(total, ''),
      name: client?.name?.trim() || t('term.client'),
    }),
    confirmText: t('term.charge'),
  });
  if (!isConfirmed) return { chargeCancelled: true };
  const limit = usualLimit(client, profile);
  if (total > limit) return { whaleCheck: true, limit, total };
  return (await confirmCharge()) ? null : { biometricFailed: true };
}

/*
 * Passes a charge through its gates in a fixed order: the limit of the saved payment method, the
 * user's confirmation, the client's usual limit, and last `confirmCharge`. The first gate that
 * stops it decides which `ChargeHold` the caller gets, so a charge over the saved limit never
 * reaches the confirmation.
 */
import { alertDialog, confirmDialog } from '@/core/dialogs';
import { amountWithCents, fromCents, round2Money, toCents } from '@/core/money';
import { t } from '@/i18n/messages';
import { getCurrencySymbol } from '@/i18n/tax';
import { confirmCharge } from '../../../charging/confirmCharge';
import { coversCharge, usualLimit } from '../../../../../supabase/functions/_shared/billing/autopayLimit';
import type { ChargeHold, SavedPaymentMethod, WizardClient, WizardProfile } from '../types';

interface Charged {
  client: WizardClient | null | undefined;
  profile: WizardProfile;
  authority: SavedPaymentMethod | null;
}

/** Asks the user before a charge. Returns null if it may start. */
export async function askToCharge(
  clientPays: number,
  { client, profile, authority }: Charged,
): Promise<ChargeHold | null> {
  // Round once, so that the limits and the dialog all work with the same amount.
  const total = round2Money(clientPays);
  const symbol = getCurrencySymbol(profile.country);
  // The server refuses a charge above the saved limit, even if the user confirms it.
  if (authority && !coversCharge(authority, toCents(total))) {
    const limit = amountWithCents(fromCents(authority.max_amount_cents ?? 0), symbol);
    await alertDialog({
      title: t('invoiceWizard.deliveryHighValueTitle'),
      message: t('invoices.chargeErrOverLimit', { limit }),
    });
    return { chargeCancelled: true };
  }
  const isConfirmed = await confirmDialog({
    title: t('invoiceWizard.confirmChargeTitle'),
    message: t('invoiceWizard.confirmChargeBody', {
      symbol,
      amount: amountWithCents(total, ''),
      name: client?.name?.trim() || t('term.client'),
    }),
    confirmText: t('term.charge'),
  });
  if (!isConfirmed) return { chargeCancelled: true };
  const limit = usualLimit(client, profile);
  // A total equal to the limit passes. With a limit of 200, a total of 200 goes on to
  // `confirmCharge`, while 250 is handed back with both numbers for a further question.
  if (total > limit) return { whaleCheck: true, limit, total };
  return (await confirmCharge()) ? null : { biometricFailed: true };
}

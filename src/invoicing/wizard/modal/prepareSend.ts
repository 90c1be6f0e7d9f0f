import { confirmDialog, toastError } from '@/core/dialogs';
import { t, type TextKey } from '@/i18n/messages';
import { saveBankForInvoices, savePaymentInstructions } from '../../howToPay/howToPayData';
import { type PaymentInstructions, validatePaymentInstructions } from '../../howToPay/instructions';
import { type BankDetails, type PaymentRail, railSaysHowToPay } from '../../howToPay/rail';
import { isSendChannel } from '../../sendChannels';
import type { DeliveryMode } from '../../types';

/** What was changed on the review step and is not saved yet. */
export interface UnsavedDetails {
  /** What the bank's fields held before they were edited. Null while they are unedited. */
  bankBefore: BankDetails | null;
  /** Only the payment methods that were edited. */
  howToPayChanges: PaymentInstructions | null;
}

interface Details extends UnsavedDetails {
  businessId: string;
  rail: PaymentRail;
  onSaved: (now: Partial<UnsavedDetails>) => void;
}

/** Saves the business's edited payment details. When it can't, it tells the user why and returns false. */
export async function savePaymentSettings(details: Details): Promise<boolean> {
  const { businessId, rail, bankBefore, howToPayChanges, onSaved } = details;
  if (rail.owner && bankBefore) {
    try {
      await saveBankForInvoices(businessId, bankBefore, rail.bank);
    } catch {
      return refuse('invoiceWizard.bankSaveFailed');
    }
    onSaved({ bankBefore: null });
  }

  if (rail.owner && howToPayChanges && rail.howToPay) {
    const [problem] = Object.values(validatePaymentInstructions(rail.howToPay));
    if (problem) return refuse(problem);
    try {
      await savePaymentInstructions(businessId, howToPayChanges);
    } catch {
      return refuse('howToPay.saveFailed');
    }
    onSaved({ howToPayChanges: null });
  }
  return true;
}

/** Asks before a client gets an invoice that doesn't say how to pay. */
export async function confirmIfNotPayable(rail: PaymentRail, delivery: DeliveryMode): Promise<boolean> {
  if (!isSendChannel(delivery) || railSaysHowToPay(rail)) return true;
  return confirmDialog({
    title: t('invoiceWizard.noRailTitle'),
    message: t('invoiceWizard.noRailBody'),
    confirmText: t('invoiceWizard.noRailContinue'),
  });
}

function refuse(reason: TextKey): false {
  toastError(t(reason));
  return false;
}

import { useRef, useState } from 'react';
import type { Row } from '@/core/database';
import { changesOf } from '@/core/edits';
import type { PaymentInstructions } from '../../howToPay/instructions';
import { type BankDetails, invoicePaymentRail, type PaymentRail } from '../../howToPay/rail';
import type { DeliveryMode } from '../../types';
import { confirmIfNotPayable, savePaymentSettings, type UnsavedDetails } from './prepareSend';

/** A new invoice's payment details, with the owner's edits on the review step. `rail` is null without a `profile`. */
export function usePaymentDetails(profile: Row<'profiles'> | null, isOwner: boolean) {
  const [typed, setTyped] = useState<Partial<Pick<PaymentRail, 'bank' | 'howToPay'>>>({});
  // A ref, as the wizard may close right after a save: with state, it would still ask whether to discard the edits.
  const unsaved = useRef<UnsavedDetails>({ bankBefore: null, howToPayChanges: null });
  const note = (now: Partial<UnsavedDetails>) => Object.assign(unsaved.current, now);
  const rail = profile && { ...invoicePaymentRail(profile, isOwner), ...typed };

  const save = async (): Promise<boolean> =>
    !profile ||
    !rail ||
    savePaymentSettings({ ...unsaved.current, businessId: profile.id, rail, onSaved: note });

  return {
    rail,
    isBankEdited: () => !!unsaved.current.bankBefore,
    onChangeBank: (bank: BankDetails) => {
      note({ bankBefore: unsaved.current.bankBefore ?? rail?.bank ?? null });
      setTyped((before) => ({ ...before, bank }));
    },
    onChangeHowToPay: (howToPay: PaymentInstructions) => {
      const changes = changesOf(howToPay, rail?.howToPay ?? {});
      note({ howToPayChanges: { ...unsaved.current.howToPayChanges, ...changes } });
      setTyped((before) => ({ ...before, howToPay }));
    },
    save,
    /** Returns whether the send may go on. */
    prepareSend: async (delivery: DeliveryMode): Promise<boolean> =>
      (await save()) && (!rail || confirmIfNotPayable(rail, delivery)),
  };
}

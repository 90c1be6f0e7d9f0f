import { useState } from 'react';
import type { Row } from '@/core/database';
import { changesOf } from '@/core/edits';
import type { PaymentInstructions } from '../../howToPay/instructions';
import { type BankDetails, invoicePaymentRail, type PaymentRail } from '../../howToPay/rail';
import type { DeliveryMode } from '../../types';
import { prepareSend, type UnsavedDetails } from './prepareSend';

/** How a new invoice says to pay, with what the owner changes of it on the review step. Without a `profile`: nothing. */
export function usePaymentDetails(profile: Row<'profiles'> | null, isOwner: boolean) {
  const [typed, setTyped] = useState<Partial<Pick<PaymentRail, 'bank' | 'howToPay'>>>({});
  const [unsaved, setUnsaved] = useState<UnsavedDetails>({ bankBefore: null, howToPayChanges: null });
  const note = (now: Partial<UnsavedDetails>) => setUnsaved((before) => ({ ...before, ...now }));
  const rail = profile && { ...invoicePaymentRail(profile, isOwner), ...typed };

  return {
    rail,
    isBankEdited: !!unsaved.bankBefore,
    onChangeBank: (bank: BankDetails) => {
      note({ bankBefore: unsaved.bankBefore ?? rail?.bank ?? null });
      setTyped((before) => ({ ...before, bank }));
    },
    onChangeHowToPay: (howToPay: PaymentInstructions) => {
      const changes = changesOf(howToPay, rail?.howToPay ?? {});
      note({ howToPayChanges: { ...unsaved.howToPayChanges, ...changes } });
      setTyped((before) => ({ ...before, howToPay }));
    },
    prepareSend: async (delivery: DeliveryMode): Promise<boolean> =>
      !profile || !rail || prepareSend(delivery, { ...unsaved, businessId: profile.id, rail, onSaved: note }),
  };
}

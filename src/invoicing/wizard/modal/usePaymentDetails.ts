import { useState } from 'react';
import type { Row } from '@/core/database';
import type { PaymentInstructions } from '../../howToPay/instructions';
import { type BankDetails, invoicePaymentRail, type PaymentRail } from '../../howToPay/rail';
import type { DeliveryMode } from '../../types';
import { prepareSend, type UnsavedDetails } from './prepareSend';

/** How a new invoice says to pay, with what the owner changes of it on the review step. Without a `profile`: nothing. */
export function usePaymentDetails(profile: Row<'profiles'> | null, isOwner: boolean) {
  const [typed, setTyped] = useState<Partial<Pick<PaymentRail, 'bank' | 'howToPay'>>>({});
  const [unsaved, setUnsaved] = useState<UnsavedDetails>({ bankBefore: null, isHowToPayEdited: false });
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
      note({ isHowToPayEdited: true });
      setTyped((before) => ({ ...before, howToPay }));
    },
    prepareSend: async (delivery: DeliveryMode): Promise<boolean> =>
      !profile || !rail || prepareSend(delivery, { ...unsaved, businessId: profile.id, rail, onSaved: note }),
  };
}

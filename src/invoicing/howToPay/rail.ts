import type { Row } from '@/core/database';
import { getCachedCountry } from '@/core/identity';
import { normalizeBusinessCountry } from '../../../supabase/functions/_shared/country';
import {
  takesOnlinePayments,
  isBankAccountComplete,
  transferDetails,
} from '../../../supabase/functions/_shared/invoices/capability';
import {
  hasUsableInstructions,
  parsePaymentInstructions,
} from '../../../supabase/functions/_shared/invoices/instructions';
import type { PaymentInstructions } from './instructions';

export interface BankDetails {
  bankName: string;
  /** The BSB, sort code or routing number. */
  branch: string;
  account: string;
  /** Given with or instead of an account. Only the settings can edit it. */
  payId?: string;
}

/** What one invoice will say about paying. */
export interface PaymentRail {
  /** The invoice has a Pay Now link. */
  stripe: boolean;
  /** The user may change the business's payment settings. */
  owner: boolean;
  /** Null outside the US. */
  howToPay: PaymentInstructions | null;
  /** The business's bank details. The stored account is left out if the invoices don't show it. */
  bank: BankDetails;
}

export function invoicePaymentRail(profile: Partial<Row<'profiles'>>, owner: boolean): PaymentRail {
  const { country, payment_instructions } = profile;
  const takesInstructions = normalizeBusinessCountry(country) === 'US' && payment_instructions !== undefined;
  const shown = profile.show_bank_on_invoices === true ? profile : {};
  return {
    stripe: takesOnlinePayments(profile),
    owner,
    howToPay: takesInstructions ? parsePaymentInstructions(payment_instructions) : null,
    bank: {
      bankName: shown.bank_name ?? '',
      branch: shown.bank_bsb ?? '',
      account: shown.bank_account ?? '',
      payId: transferDetails(profile).payId,
    },
  };
}

/** A transfer needs no bank name. */
export const isBankComplete = ({ branch, account, payId }: BankDetails): boolean =>
  !!payId || isBankAccountComplete({ country: getCachedCountry(), bank_bsb: branch, bank_account: account });

export const railSaysHowToPay = ({ stripe, bank, howToPay }: PaymentRail): boolean =>
  stripe || isBankComplete(bank) || hasUsableInstructions(howToPay);

/** Only true for the owner: nobody else can change these settings. */
export const needsInvoicePaymentSetup = (rail?: PaymentRail | null): boolean =>
  !!rail?.owner && !railSaysHowToPay(rail);

import { hasUsableInstructions } from './instructions.ts';

export interface TransferSettings {
  country: string | null;
  show_bank_on_invoices: boolean;
  bank_bsb: string | null;
  bank_account: string | null;
  pay_id: string | null;
}

export interface PaymentSettings extends TransferSettings {
  stripe_onboarded: boolean;
  stripe_account_id: string | null;
  online_payments_disabled: boolean;
  payment_instructions: unknown;
}

export interface InvoicingCapability {
  /** Cards, and debits by the card processor. */
  stripe: boolean;
  bank: boolean;
  /** Ways that the app takes no part in, such as cash. */
  outside: boolean;
  capable: boolean;
  primary: 'stripe' | 'bank' | 'outside' | 'none';
}

interface CardAccount {
  stripe_onboarded?: boolean | null;
  stripe_account_id?: string | null;
  online_payments_disabled?: boolean | null;
}

/** Whether the business takes payments through the card processor. */
export const takesOnlinePayments = (profile?: CardAccount | null): boolean =>
  !!profile?.stripe_onboarded && !!profile.stripe_account_id && profile.online_payments_disabled !== true;

/**
 * Whether the owner has begun to set up card payments. Opening the processor's form already makes an account, so the
 * answer to its first question, the type of the business, decides.
 */
export const hasBegunCards = (account: {
  stripe_account_id: string | null;
  stripe_requirements_due: unknown;
}): boolean => {
  const { stripe_account_id, stripe_requirements_due: due } = account;
  return !!stripe_account_id && !(Array.isArray(due) && due.includes('business_type'));
};

/** Whether money can be sent to this account. In New Zealand its number begins with the bank and the branch. */
export const isBankAccountComplete = ({
  country,
  bank_bsb,
  bank_account,
}: Partial<TransferSettings>): boolean => !!bank_account?.trim() && (country === 'NZ' || !!bank_bsb?.trim());

/** The details for bank transfers that invoices show. */
export function transferDetails(settings: Partial<TransferSettings>): { hasAccount: boolean; payId: string } {
  const isComplete = isBankAccountComplete(settings);
  const hasAccount = isComplete && settings.show_bank_on_invoices === true;
  // Owners who keep a complete account off their invoices also hide the PayID.
  const hasPayId = settings.country === 'AU' && (hasAccount || !isComplete);
  return { hasAccount, payId: (hasPayId && settings.pay_id?.trim()) || '' };
}

export function takesTransfers(settings: TransferSettings): boolean {
  const { hasAccount, payId } = transferDetails(settings);
  return hasAccount || !!payId;
}

/** How clients can pay the business, as its invoices say. The database has the same rule as `private.can_be_paid`. */
export function getInvoicingCapability(profile?: PaymentSettings | null): InvoicingCapability {
  const stripe = takesOnlinePayments(profile);
  const bank = !!profile && takesTransfers(profile);
  const outside = hasUsableInstructions(profile?.payment_instructions);
  const primary = stripe ? 'stripe' : bank ? 'bank' : outside ? 'outside' : 'none';
  return { stripe, bank, outside, capable: primary !== 'none', primary };
}

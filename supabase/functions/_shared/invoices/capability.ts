import { hasUsableInstructions } from './instructions.ts';

export interface PaymentSettings {
  stripe_onboarded: boolean;
  stripe_account_id: string | null;
  online_payments_disabled: boolean;
  show_bank_on_invoices: boolean;
  bank_bsb: string | null;
  bank_account: string | null;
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
export const hasCardAccount = (profile?: CardAccount | null): boolean =>
  !!profile?.stripe_onboarded && !!profile.stripe_account_id && profile.online_payments_disabled !== true;

/** How clients can pay the business, as its invoices say. */
export function getInvoicingCapability(profile?: PaymentSettings | null): InvoicingCapability {
  const stripe = hasCardAccount(profile);
  const bank =
    !!profile?.show_bank_on_invoices && !!profile.bank_bsb?.trim() && !!profile.bank_account?.trim();
  const outside = hasUsableInstructions(profile?.payment_instructions);
  const primary = stripe ? 'stripe' : bank ? 'bank' : outside ? 'outside' : 'none';
  return { stripe, bank, outside, capable: primary !== 'none', primary };
}

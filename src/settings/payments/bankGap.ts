import { normalizeBusinessCountry } from '../../../supabase/functions/_shared/country';
import type { ProfileForm } from '../types';

/** What keeps invoices from naming the bank account to pay into. */
export interface BankGap {
  /** The BSB, sort code or routing number is missing. */
  routing: boolean;
  account: boolean;
  /** The details aren't shown on invoices. */
  showOff: boolean;
}

type BankDetails = Pick<ProfileForm, 'bank_bsb' | 'bank_account' | 'show_bank_on_invoices'>;

export function bankGapOf({ bank_bsb, bank_account, show_bank_on_invoices }: BankDetails): BankGap | null {
  const gap = {
    routing: !bank_bsb.trim(),
    account: !bank_account.trim(),
    showOff: !show_bank_on_invoices,
  };
  return Object.values(gap).includes(true) ? gap : null;
}

export type BankField = 'details' | 'account' | 'show' | 'bsb' | 'sortCode' | 'routing';

/** What to ask the owner for. */
export function bankGapField({ routing, account }: BankGap, country?: string | null): BankField {
  if (account) return routing ? 'details' : 'account';
  if (!routing) return 'show';
  const code = normalizeBusinessCountry(country);
  if (code === 'AU') return 'bsb';
  return code === 'GB' ? 'sortCode' : 'routing';
}

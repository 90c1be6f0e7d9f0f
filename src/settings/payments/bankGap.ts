import { normalizeBusinessCountry } from '../../../supabase/functions/_shared/country';
import { takesTransfers } from '../../../supabase/functions/_shared/invoices/capability';
import type { ProfileForm } from '../types';

/** What keeps invoices from naming the bank account to pay into. */
export interface BankGap {
  /** The BSB, sort code or routing number is missing. */
  routing: boolean;
  account: boolean;
  /** `show_bank_on_invoices` is false. */
  showOff: boolean;
}

export function bankGapOf(profile: ProfileForm): BankGap | null {
  if (takesTransfers(profile)) return null;
  return {
    routing: !profile.bank_bsb.trim() && profile.country !== 'NZ',
    account: !profile.bank_account.trim(),
    showOff: !profile.show_bank_on_invoices,
  };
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

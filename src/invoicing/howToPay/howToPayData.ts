import { getClient } from '@/core/backend/state';
import type { Update } from '@/core/database';
import { dataOf } from '@/core/net';
import { normalizePaymentInstructions, type PaymentInstructions } from './instructions';
import { type BankDetails, isBankComplete } from './rail';

const SAVE_MS = 8000;

async function updateBusiness(businessId: string, change: Update<'profiles'>): Promise<void> {
  await dataOf(
    getClient().from('profiles').update(change).eq('id', businessId).select('id').single(),
    SAVE_MS,
  );
}

/**
 * Writes only the fields that differ from `before`, which is what the fields held when they opened or were last
 * saved. Bank details that are kept off invoices open as empty fields, and must not be erased by those.
 */
export async function saveBankDetails(
  businessId: string,
  before: BankDetails,
  bank: BankDetails,
): Promise<void> {
  const isEdited = (field: keyof BankDetails) => bank[field].trim() !== before[field].trim();
  await updateBusiness(businessId, {
    ...(isEdited('bankName') && { bank_name: bank.bankName.trim() || null }),
    ...(isEdited('branch') && { bank_bsb: bank.branch.trim() || null }),
    ...(isEdited('account') && { bank_account: bank.account.trim() || null }),
    show_bank_on_invoices: isBankComplete(bank),
  });
}

/** Check them with `validatePaymentInstructions` first. */
export const savePaymentInstructions = (businessId: string, value: PaymentInstructions): Promise<void> =>
  updateBusiness(businessId, { payment_instructions: normalizePaymentInstructions(value) });

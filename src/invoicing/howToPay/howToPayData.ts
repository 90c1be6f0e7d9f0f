import { getClient } from '@/core/backend/state';
import { fetchBusiness } from '@/core/business';
import type { Update } from '@/core/database';
import { dataOf } from '@/core/net';
import { normalizePaymentInstructions, type PaymentInstructions } from './instructions';
import { parsePaymentInstructions } from '../../../supabase/functions/_shared/invoices/instructions';
import { type BankDetails, isBankComplete } from './rail';

const SAVE_MS = 8000;

async function updateBusiness(businessId: string, change: Update<'profiles'>): Promise<void> {
  await dataOf(
    getClient().from('profiles').update(change).eq('id', businessId).select('id').single(),
    SAVE_MS,
  );
}

/**
 * Saves a bank field only if the user has edited it. `before` has the values from before the edits. If the business
 * keeps its bank details off invoices, the form starts with empty fields, and saving these would erase the details.
 */
export async function saveBankForInvoices(
  businessId: string,
  before: BankDetails,
  bank: BankDetails,
): Promise<void> {
  const isEdited = (field: 'bankName' | 'branch' | 'account') => bank[field].trim() !== before[field].trim();
  await updateBusiness(businessId, {
    ...(isEdited('bankName') && { bank_name: bank.bankName.trim() || null }),
    ...(isEdited('branch') && { bank_bsb: bank.branch.trim() || null }),
    ...(isEdited('account') && { bank_account: bank.account.trim() || null }),
    show_bank_on_invoices: isBankComplete(bank),
  });
}

/** Reads the stored instructions again and applies `changes`: another phone may have changed other methods. */
export async function fetchInstructionsWith(
  businessId: string,
  changes: PaymentInstructions,
): Promise<PaymentInstructions> {
  const stored = await fetchBusiness(businessId);
  return normalizePaymentInstructions({
    ...parsePaymentInstructions(stored.payment_instructions),
    ...changes,
  });
}

/** Check the instructions with `validatePaymentInstructions` first. */
export async function savePaymentInstructions(
  businessId: string,
  changes: PaymentInstructions,
): Promise<void> {
  await updateBusiness(businessId, {
    payment_instructions: await fetchInstructionsWith(businessId, changes),
  });
}

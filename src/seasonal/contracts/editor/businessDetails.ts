import { getClient } from '@/core/backend/state';
import { getCachedBusinessId } from '@/core/identity';
import { dataOf } from '@/core/net';
import type { FinancialsProfile } from '@/invoicing/financials';
import type { ContractParty } from '../../../../supabase/functions/_shared/contracts/terms';

const READ_MS = 8000;

export interface BusinessDetails {
  party: ContractParty;
  /** What decides which tax its invoices add. */
  taxes: FinancialsProfile;
}

export async function fetchBusinessDetails(): Promise<BusinessDetails> {
  const profile = await dataOf(
    getClient()
      .from('profiles')
      .select(
        `business_name, email, phone, home_address, country, is_gst_registered, custom_tax_rate, secondary_tax_label,
        secondary_tax_rate`,
      )
      .eq('id', getCachedBusinessId() ?? '')
      .single(),
    READ_MS,
  );
  const { business_name, email, phone, home_address, ...taxes } = profile;
  return { party: { name: business_name?.trim() ?? '', email, phone, address: home_address }, taxes };
}

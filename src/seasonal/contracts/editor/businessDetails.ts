import { getCachedBusinessId } from '@/core/identity';
import type { FinancialsProfile } from '@/invoicing/financials';
import { ensureSeasonSetup, ensureTaxSetup } from '@/invoicing/setupGate/beforeOffer';
import { fetchBusiness } from '@/core/business';
import type { ContractParty } from '../../../../supabase/functions/_shared/contracts/terms';

export interface BusinessDetails {
  party: ContractParty;
  /** The settings that decide the tax on the business's invoices. */
  taxes: FinancialsProfile;
}

/**
 * The business's details for a contract. Asks the user for missing tax settings. Null if the user goes back, or has
 * closed the editor.
 */
export async function prepareBusinessDetails(
  isForOffer: boolean,
  isOpen: () => boolean,
): Promise<BusinessDetails | null> {
  const known = await fetchBusiness(getCachedBusinessId() ?? '');
  if (!isOpen()) return null;
  const taxes = await (isForOffer ? ensureSeasonSetup : ensureTaxSetup)(known);
  if (!taxes) return null;
  const { business_name, email, phone, home_address: address } = taxes;
  return { party: { name: business_name?.trim() ?? '', email, phone, address }, taxes };
}

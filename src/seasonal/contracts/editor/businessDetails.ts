import { getCachedBusinessId } from '@/core/identity';
import type { FinancialsProfile } from '@/invoicing/financials';
import { ensureSeasonPayable, ensureTaxSetup } from '@/invoicing/setupGate/beforeOffer';
import { fetchBusinessProfile } from '@/invoicing/setupGate/setupData';
import type { ContractParty } from '../../../../supabase/functions/_shared/contracts/terms';

export interface BusinessDetails {
  party: ContractParty;
  /** What decides which tax its invoices add. */
  taxes: FinancialsProfile;
}

/**
 * Settles first what comes before an offer, as the contract names its price. Null when the user goes back, or has left
 * the editor before there was anything to ask.
 */
export async function prepareBusinessDetails(
  isForOffer: boolean,
  isOpen: () => boolean,
): Promise<BusinessDetails | null> {
  const known = await fetchBusinessProfile(getCachedBusinessId() ?? '');
  if (!isOpen()) return null;
  const taxes = await (isForOffer ? ensureSeasonPayable : ensureTaxSetup)(known);
  if (!taxes) return null;
  const { business_name, email, phone, home_address: address } = taxes;
  return { party: { name: business_name?.trim() ?? '', email, phone, address }, taxes };
}

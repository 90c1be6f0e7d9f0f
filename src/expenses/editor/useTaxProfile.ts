import { useLoad } from '@/app/ui/useLoad';
import { fetchBusiness } from '@/core/business';
import { getCachedBusinessId } from '@/core/identity';
import { readKeptTaxProfile } from './editorData';
import type { TaxProfile } from './taxStep';

/** The tax settings: first the phone's copy, then the backend's. Null while neither is known. */
export function useTaxProfile(): TaxProfile | null {
  const businessId = getCachedBusinessId();
  const { data: kept } = useLoad(async () => businessId && readKeptTaxProfile(businessId), [businessId]);
  const { data: stored } = useLoad(async () => businessId && fetchBusiness(businessId), [businessId]);
  return [stored, kept].find((profile) => profile && profile.country) || null;
}

import { useLoad } from '@/app/ui/useLoad';
import { getCachedBusinessId } from '@/core/identity';
import { fetchTaxProfile, readKeptTaxProfile } from './editorData';
import type { TaxProfile } from './taxStep';

/** The tax settings: first the phone's copy, then the backend's. Null while neither is known. */
export function useTaxProfile(): TaxProfile | null {
  const businessId = getCachedBusinessId();
  const { data: kept } = useLoad(async () => businessId && readKeptTaxProfile(businessId), [businessId]);
  const { data: stored } = useLoad(async () => businessId && fetchTaxProfile(businessId), [businessId]);
  return [stored, kept].find((profile) => profile && profile.country) || null;
}

import { useEffect, useState } from 'react';
import { getCachedBusinessId } from '@/core/identity';
import { fetchTaxProfile, readKeptTaxProfile } from './editorData';
import type { TaxProfile } from './taxStep';

/** The tax settings: first the phone's copy, then the backend's. Null while neither is known. */
export function useTaxProfile(): TaxProfile | null {
  const [profile, setProfile] = useState<TaxProfile | null>(null);
  useEffect(() => {
    const businessId = getCachedBusinessId();
    if (!businessId) return;
    let isCurrent = true;
    const apply = (found: TaxProfile | null) => {
      if (isCurrent && found?.country) setProfile(found);
    };
    readKeptTaxProfile(businessId)
      .then(apply)
      .then(() => fetchTaxProfile(businessId))
      .then(apply)
      .catch(() => {
        // The editor uses the phone's copy. Without one, it doesn't name the country's tax.
      });
    return () => void (isCurrent = false);
  }, []);
  return profile;
}

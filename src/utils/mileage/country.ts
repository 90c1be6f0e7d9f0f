import { getClient } from '@/core/backend/state';
import { currentBusinessId, getCachedCountry } from '@/core/identity';
import { dataOf } from '@/core/net';

const normalise = (country: string | null | undefined) => country?.trim().toUpperCase() || null;

export const isMileageCountry = (country?: string | null): boolean =>
  ['US', 'AU'].includes(normalise(country) ?? '');

/** The business's country, or null when it can't be found out. Never fails. */
export async function resolveMileageCountry(): Promise<string | null> {
  const known = getCachedCountry();
  if (known) return known;
  const businessId = currentBusinessId();
  if (!businessId) return null;
  try {
    const profile = await dataOf(
      getClient().from('businesses').select('country').eq('id', businessId).maybeSingle(),
      8000,
    );
    return normalise(profile?.country);
  } catch {
    return null;
  }
}

/*
 * Gets the tax settings of a business, either from the backend or from the copy that the phone
 * keeps of the profile. The two are separate: the caller decides when to fall back on the copy.
 */
import { getClient } from '@/core/backend/state';
import { isRecord } from '@/core/json';
import { dataOf } from '@/core/net';
import { HOME_KEYS } from '@/core/offline/caches';
import { readCopy } from '@/core/offline/readCopy';
import type { TaxProfile } from './editor/taxStep';

const READ_MS = 8000;

/** How the business is taxed. */
export const fetchTaxProfile = (businessId: string): Promise<TaxProfile> =>
  dataOf(
    getClient()
      .from('profiles')
      .select('country, is_gst_registered, custom_tax_rate')
      .eq('id', businessId)
      .single(),
    READ_MS,
  );

/** As the phone last had it. Null when it has no whole one of this business. */
export async function readCachedTaxProfile(businessId: string): Promise<TaxProfile | null> {
  const copy = await readCopy(HOME_KEYS.profile);
  // The copy may belong to another business, whose tax settings would be wrong here.
  if (!isRecord(copy) || copy.id !== businessId) return null;
  const { country, is_gst_registered, custom_tax_rate } = copy;
  // Without a country or a clear GST flag the copy counts as not there, rather than being filled
  // with guesses.
  if (typeof country !== 'string' || !country || typeof is_gst_registered !== 'boolean') return null;
  // A missing rate is allowed and becomes null, while a rate of 0 is kept.
  return {
    country,
    is_gst_registered,
    custom_tax_rate: typeof custom_tax_rate === 'number' ? custom_tax_rate : null,
  };
}

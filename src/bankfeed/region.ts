import { getRegion } from '@/core/backend/state';
import { getCachedCountry } from '@/core/identity';

/** Where the business's bank feeds come from, or null where there are none. */
export function bankFeedCountry(): 'AU' | 'US' | null {
  const region = getRegion();
  if (region === 'US') return 'US';
  return region === 'AU' && getCachedCountry() === 'AU' ? 'AU' : null;
}

export const isAuBankFeeds = (): boolean => bankFeedCountry() === 'AU';

/** The country in whose form the feed's dates are written. */
export const bankFeedDateCountry = (): 'AU' | 'US' => (isAuBankFeeds() ? 'AU' : 'US');

import { getRegion } from '@/core/backend/state';
import { getCachedCountry, getCachedUserId, isOwner } from '@/core/identity';
import type { TextKey } from '@/i18n/messages';
import { bankFeedCountry } from '@/app/bankFeedRegion';

/** Whether the settings lead to the bank feed. "unavailable": they only say why there is none. */
export function bankFeedsRowState(): 'hidden' | 'eligible' | 'unavailable' {
  if (!isOwner()) return 'hidden';
  return getCachedUserId() && bankFeedCountry() ? 'eligible' : 'unavailable';
}

export function bankFeedsUnavailableKey(): TextKey {
  const country = getCachedCountry() ?? getRegion();
  if (country === 'AU') return 'settings.bankFeedsComingAu';
  return country === 'GB' || country === 'UK'
    ? 'settings.bankFeedsUnavailableUk'
    : 'settings.bankFeedsUsOnly';
}

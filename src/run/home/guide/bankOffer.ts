/*
 * Decides whether the bank feed offer shows, from a stored flag, a local mark that it was closed,
 * and the user's current role and business. Closing sets the mark at once and then stores 'off'
 * for later visits.
 */
import { useState } from 'react';
import { isUsBankFeedBusiness } from '@/app/capabilities';
import { useLoad } from '@/app/ui/useLoad';
import { isOwner } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { storage } from '@/platform/storage';
import { firstRunKey, saveFirstRunValue } from '@/app/firstRun/firstRun';

export const BANK_OFFER_PART = 'bankOffer';

const bankOfferEligible = (): boolean => isOwner() && isUsBankFeedBusiness();

/** The offer to try bank feeds with made-up deposits. A new owner in the US gets this offer once. */
export function useBankFeedOffer(userId?: string | null) {
  // Holds the id of the user who closed the offer instead of a boolean, so closing it for one user
  // doesn't hide it for another.
  const [closedBy, setClosedBy] = useState<string | null>();
  const { data: stored } = useLoad(
    async () => userId && storage.get(firstRunKey(userId, BANK_OFFER_PART)),
    [userId],
  );

  return {
    visible: stored === 'on' && closedBy !== userId && bankOfferEligible(),
    close(action: 'dismiss' | 'open'): void {
      // The loaded flag still says 'on' after closing, so this is what hides the card right away.
      // If the write below fails, the offer stays hidden only as long as this state lives.
      setClosedBy(userId);
      logger.logEvent('first_run_bank_offer', { action });
      if (userId) saveFirstRunValue(userId, BANK_OFFER_PART, 'off').catch(() => {});
    },
  };
}

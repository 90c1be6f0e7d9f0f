import { useState } from 'react';
import { useLoad } from '@/app/ui/useLoad';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { logger } from '@/core/logging/logger';
import { loadOffer, realOfferDeps } from './offerData';
import { afterDismiss, mileageOfferEligible, type MileageOfferState, offerShowing } from './offerRules';

export type MileageOfferOutcome =
  | 'on'
  | 'not_eligible'
  | 'needs_settings_later'
  | 'lookup_only'
  | 'lookup_only_open';

/** The offer to record drives, on the home screen of an owner whose country has a mileage log. */
export function useMileageOffer(userId?: string | null, country?: string | null, deps = realOfferDeps) {
  const isEligible = mileageOfferEligible(country);
  const { data: loaded = null, reload } = useLoad(
    async () => (userId && isEligible ? loadOffer(userId, deps) : null),
    [userId, isEligible, deps],
  );
  // The owner's own answer counts until the offer is loaded anew.
  const [answered, setAnswered] = useState<{ loaded: MileageOfferState | null; offer: MileageOfferState }>();
  const offer = answered?.loaded === loaded ? answered.offer : loaded;

  function change(next: MileageOfferState): void {
    setAnswered({ loaded, offer: next });
    if (userId) deps.save(userId, JSON.stringify(next)).catch(() => {});
  }

  const visible = isEligible && offerShowing(offer, deps.now());
  return {
    visible,
    /** For when the user returns to the screen: mileage may be on by now, or the backend reachable. */
    recheck: async (): Promise<void> => {
      if (visible || !offer) await reload();
    },
    dismiss: useStableCallback((): void => {
      const next = afterDismiss(offer, deps.now());
      logger.logEvent('first_run_mileage_offer', { action: 'dismiss', dismissals: next.dismissals });
      change(next);
    }),
    done: useStableCallback((action: MileageOfferOutcome): void => {
      logger.logEvent('first_run_mileage_offer', { action });
      change({ state: 'off', dismissals: offer?.dismissals ?? 0 });
    }),
  };
}

import { useEffect, useState } from 'react';
import { useBusy, useOneAtATime } from '@/app/ui/useOneAtATime';
import { sitePage } from '@/platform/sitePage';
import { setupFailure } from '../settings/smsCredits';
import { goToCheckout, begunPurchase, type PurchaseEnd, fetchPurchaseEnd } from './packPurchase';

/** Buys a pack. When the buyer is back, `news` tells how the purchase ended. */
export function usePackPurchase() {
  const [news, setNews] = useState<PurchaseEnd | 'checking' | null>(null);
  const [failure, setFailure] = useState('');
  const [isOpening, whileOpening] = useBusy();

  const followPurchase = useOneAtATime(async () => {
    const purchase = begunPurchase();
    if (!purchase) {
      // The browser's Back can restore this page with "Nothing was bought", although the pack was paid since.
      setNews((shown) => (shown === 'unpaid' ? null : shown));
      return;
    }
    const { pack, isKnownUnpaid } = purchase;
    if (!isKnownUnpaid) setNews('checking');
    const end = await fetchPurchaseEnd(pack);
    if (end !== 'unpaid' || !isKnownUnpaid) setNews(end);
  });
  useEffect(() => {
    void followPurchase();
    return sitePage.onReturn(() => void followPurchase());
  }, [followPurchase]);

  const buy = () =>
    whileOpening(async () => {
      setNews(null);
      setFailure('');
      const refusal = await goToCheckout();
      if (refusal) setFailure(setupFailure(refusal));
    });

  return { news, failure, isOpening, buy: () => void buy() };
}

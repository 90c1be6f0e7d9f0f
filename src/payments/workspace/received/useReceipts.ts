import { useEffect, useState } from 'react';
import { useRefetchOnAppWake } from '@/app/appWake';
import { useOneAtATime } from '@/app/ui/useOneAtATime';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { getCachedBusinessId } from '@/core/identity';
import { loadPaymentReceiptPage, type PaymentReceiptPage } from './receiptPages';
import type { PaymentReceipt } from './receipts';

interface Loaded {
  receipts: PaymentReceipt[];
  lastPage?: PaymentReceiptPage;
  hasFailed: boolean;
}

/**
 * The received payments, page by page. After a failed load, the shown ones stay. A new `reloadKey` reads them again, and
 * so does a return to the app.
 */
export function useReceipts(reloadKey: number) {
  const [{ receipts, lastPage, hasFailed }, setLoaded] = useState<Loaded>({ receipts: [], hasFailed: false });
  const [loading, setLoading] = useState<'first' | 'more' | null>('first');

  const load = useOneAtATime(async (previous?: PaymentReceiptPage) => {
    setLoading(previous ? 'more' : 'first');
    try {
      const businessId = getCachedBusinessId();
      if (!businessId) throw new Error('The business is not known');
      const page = await loadPaymentReceiptPage(businessId, previous);
      setLoaded({
        receipts: previous ? [...receipts, ...page.rows] : page.rows,
        lastPage: page,
        hasFailed: false,
      });
    } catch {
      setLoaded((before) => ({ ...before, hasFailed: true }));
    }
    setLoading(null);
  });
  const reload = useStableCallback(() => void load());
  useEffect(reload, [reload, reloadKey]);
  useRefetchOnAppWake(reload, () => {});

  const hasMore = Boolean(lastPage?.hasMore);
  function loadMore(): void {
    if (hasMore && !hasFailed && !loading) void load(lastPage);
  }
  return { receipts, loading, hasFailed, hasMore, reload, loadMore };
}

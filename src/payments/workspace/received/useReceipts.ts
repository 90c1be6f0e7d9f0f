import { useEffect, useState } from 'react';
import { useReloadOnReturn } from '@/app/useScreenLoad';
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

/** "again" brings as many payments as are on show, so that the list doesn't shrink under the user. */
type Load = 'first' | 'more' | 'again';

/** The received payments, page by page. After a failed load, the shown ones stay. A new `reloadKey` reads them again. */
export function useReceipts(reloadKey: number) {
  const [{ receipts, lastPage, hasFailed }, setLoaded] = useState<Loaded>({ receipts: [], hasFailed: false });
  const [loading, setLoading] = useState<Load | null>('first');

  const load = useOneAtATime(async (kind: Load) => {
    setLoading(kind);
    try {
      const businessId = getCachedBusinessId();
      if (!businessId) throw new Error('The business is not known');
      let page = await loadPaymentReceiptPage(businessId, kind === 'more' ? lastPage : undefined);
      let rows = kind === 'more' ? [...receipts, ...page.rows] : page.rows;
      while (kind === 'again' && page.hasMore && rows.length < receipts.length) {
        page = await loadPaymentReceiptPage(businessId, page);
        rows = [...rows, ...page.rows];
      }
      setLoaded({ receipts: rows, lastPage: page, hasFailed: false });
    } catch {
      // Nobody has asked to load the shown ones again, and more can still be loaded.
      const isQuiet = kind === 'again' && receipts.length > 0;
      if (!isQuiet) setLoaded((before) => ({ ...before, hasFailed: true }));
    }
    setLoading(null);
  });
  const reload = useStableCallback(() => void load('first'));
  useEffect(reload, [reload, reloadKey]);
  useReloadOnReturn(() => load('again'));

  const hasMore = Boolean(lastPage?.hasMore);
  function loadMore(): void {
    if (hasMore && !hasFailed && !loading) void load('more');
  }
  return { receipts, loading, hasFailed, hasMore, reload, loadMore };
}

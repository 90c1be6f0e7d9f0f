import { useEffect, useRef, useState } from 'react';
import { useNeedsYou } from '@/app/attention/needsYou';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { useBusinessId } from '@/app/useBusinessId';
import { confirmDialog } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { listAfter, NO_QUOTES } from './quoteList';
import { fetchQuoteList } from './quoteListData';

const askToRetry = () =>
  confirmDialog({
    title: t('quotes.couldNotLoad'),
    message: t('common.connectionRetry'),
    confirmText: t('common.retry'),
    cancelText: t('common.ok'),
  });

/** Not `useLoad`: each load builds on the one before it, and each failure asks whether to try again. */
export function useQuoteList() {
  const businessId = useBusinessId();
  const { refresh: recountAlerts } = useNeedsYou();
  const [list, setList] = useState(NO_QUOTES);
  const [isLoading, setIsLoading] = useState(true);
  const [isRefreshing, setIsRefreshing] = useState(false);
  const loads = useRef(0);

  const reload = useStableCallback(async function load(): Promise<void> {
    const turn = ++loads.current;
    setIsLoading(true);
    const found = await fetchQuoteList(businessId).catch(() => null);
    // Loads overlap, and an older one may answer last.
    if (turn !== loads.current) return;
    setIsLoading(false);
    setIsRefreshing(false);
    if (found) {
      setList((before) => listAfter(before, found));
      void recountAlerts();
    } else if (await askToRetry()) await load();
  });

  useEffect(() => {
    void reload();
    return () => void (loads.current += 1);
  }, [reload]);

  function refresh(): void {
    setIsRefreshing(true);
    void reload();
  }

  return { list, hasLoaded: list !== NO_QUOTES, isLoading, isRefreshing, reload, refresh };
}

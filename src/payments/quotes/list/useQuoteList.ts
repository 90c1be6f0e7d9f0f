import { useEffect, useRef, useState } from 'react';
import { useNeedsYou } from '@/app/attention/needsYou';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { currentBusinessId } from '@/core/identity';
import { listAfter, NO_QUOTES } from './quoteList';
import { fetchQuoteList } from './quoteListData';

/** Not `useLoad`: each load builds on the one before it. */
export function useQuoteList() {
  const businessId = currentBusinessId();
  const { refresh: recountAlerts } = useNeedsYou();
  const [list, setList] = useState(NO_QUOTES);
  const [isLoading, setIsLoading] = useState(true);
  const [isRefreshing, setIsRefreshing] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);
  const loads = useRef(0);

  const reload = useStableCallback(async (): Promise<void> => {
    const turn = ++loads.current;
    setIsLoading(true);
    const found = await fetchQuoteList(businessId).catch(() => null);
    // Loads overlap, and an older one may answer last.
    if (turn !== loads.current) return;
    setIsLoading(false);
    setIsRefreshing(false);
    setHasFailed(!found);
    if (!found) return;
    setList((before) => listAfter(before, found));
    void recountAlerts();
  });

  useEffect(() => {
    void reload();
    return () => void (loads.current += 1);
  }, [reload]);

  function refresh(): void {
    setIsRefreshing(true);
    void reload();
  }

  return { list, hasLoaded: list !== NO_QUOTES, hasFailed, isLoading, isRefreshing, reload, refresh };
}

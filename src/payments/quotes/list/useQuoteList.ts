import { useRef, useState } from 'react';
import { useRefetchOnAppWake } from '@/app/appWake';
import { useNeedsYou } from '@/app/attention/needsYou';
import { useOnScreenReturn } from '@/app/useScreenLoad';
import { useLoad } from '@/app/ui/useLoad';
import { currentBusinessId } from '@/core/identity';
import { listAfter, NO_QUOTES } from './quoteList';
import { fetchQuoteList } from './quoteListData';

export function useQuoteList() {
  const businessId = currentBusinessId();
  const { refresh: recountAlerts } = useNeedsYou();
  const [isRefreshing, setIsRefreshing] = useState(false);
  // Each load builds on the one before it.
  const known = useRef(NO_QUOTES);
  const { data, failure, isLoading, reload } = useLoad(
    async (isCurrent) => {
      const found = await fetchQuoteList(businessId).finally(() => isCurrent() && setIsRefreshing(false));
      if (isCurrent()) {
        known.current = listAfter(known.current, found);
        void recountAlerts();
      }
      return known.current;
    },
    [businessId, recountAlerts],
  );
  // A client may have accepted a quote meanwhile. The notice about it can be tapped while this list is open.
  useRefetchOnAppWake(reload);
  useOnScreenReturn(reload); // other screens send, book and void quotes too

  return {
    list: data ?? NO_QUOTES,
    hasLoaded: !!data,
    hasFailed: !!failure,
    isLoading,
    isRefreshing,
    reload,
    refresh: () => {
      setIsRefreshing(true);
      void reload();
    },
  };
}

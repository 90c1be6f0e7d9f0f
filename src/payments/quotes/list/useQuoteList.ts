import { useRef } from 'react';
import { useNeedsYou } from '@/app/attention/needsYou';
import { useLoad } from '@/app/ui/useLoad';
import { useBusy } from '@/app/ui/useOneAtATime';
import { currentBusinessId } from '@/core/identity';
import { listAfter, NO_QUOTES } from './quoteList';
import { fetchQuoteList } from './quoteListData';

export function useQuoteList() {
  const businessId = currentBusinessId();
  const { refresh: recountAlerts } = useNeedsYou();
  const [isRefreshing, whileRefreshing] = useBusy();
  // Each load builds on the one before it.
  const known = useRef(NO_QUOTES);
  const { data, failure, isLoading, reload } = useLoad(
    async (isCurrent) => {
      const found = await fetchQuoteList(businessId);
      if (isCurrent()) {
        known.current = listAfter(known.current, found);
        void recountAlerts();
      }
      return known.current;
    },
    [businessId, recountAlerts],
  );

  return {
    list: data ?? NO_QUOTES,
    hasLoaded: !!data,
    hasFailed: !!failure,
    isLoading,
    isRefreshing,
    reload,
    refresh: () => whileRefreshing(reload),
  };
}

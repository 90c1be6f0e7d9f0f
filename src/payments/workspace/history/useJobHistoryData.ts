import { useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import { loadJobForInvoice } from './historyData';
import { historyInvoices } from './historyPage';
import { createHistoryStore, fyStartMonthOf, queryOf } from './historyStore';
import { scopeKey } from './scope';

const TYPING_PAUSE_MS = 250;

export type JobHistoryData = ReturnType<typeof useJobHistoryData>;

/**
 * The invoices list with its filters. Loads at first and when the filters change. The screen calls `fetchHistory` on
 * focus and after its actions.
 */
export function useJobHistoryData() {
  const [store] = useState(createHistoryStore);
  const state = useSyncExternalStore(store.subscribe, store.get);
  const { loadedScope, nextCursor, counts, totalCount, ...shown } = state;
  const scope = queryOf(state);
  const [key, isSearching] = [scopeKey(scope), !!scope.p_search];

  useEffect(() => {
    const load = () => void (store.isLoading(key) || store.actions.fetchHistory());
    const timer = setTimeout(load, isSearching ? TYPING_PAUSE_MS : 0);
    return () => clearTimeout(timer);
  }, [store, key, isSearching]);

  /** False while the rows belong to earlier filters, or to the phone's copy. */
  const resultsMatchScope = loadedScope === key;
  return {
    ...shown,
    ...store.actions,
    listData: state.allJobs,
    allInvoices: useMemo(() => historyInvoices(state.allJobs), [state.allJobs]),
    resultsMatchScope,
    counts: resultsMatchScope ? counts : null,
    totalCount: resultsMatchScope ? totalCount : null,
    hasMore: resultsMatchScope && !!nextCursor,
    fyStartMonth: fyStartMonthOf(state),
    loadJobForInvoice,
  };
}

import { getCachedCountry, getCachedUserId } from '@/core/identity';
import { logFailedRead } from '@/core/logging/failedRead';
import { createStore } from '@/core/store';
import { t } from '@/i18n/messages';
import { getTaxConfig } from '@/i18n/tax';
import { fetchHistoryPage, readCachedHistory } from './historyData';
import { mergeHistoryRows } from './historyPage';
import { type HistoryFilters, scopeFor, scopeKey } from './scope';
import type { ByState, HistoryCursor, HistoryScope, InvoiceHistoryPage, InvoiceHistoryRow } from './types';

const MOST_ROWS_REFRESHED = 1000;

interface HistoryState extends HistoryFilters {
  loading: boolean;
  loadingMore: boolean;
  pageLoadFailed: boolean;
  staleDataWarning: string | null;
  allJobs: InvoiceHistoryRow[];
  /** The `scopeKey` for which the rows were loaded. Null before that, and for rows of the phone's copy. */
  loadedScope: string | null;
  userProfile: InvoiceHistoryPage['profile'];
  stats: ByState;
  counts: ByState | null;
  totalCount: number | null;
  nextCursor: HistoryCursor | null;
}

const UNCOUNTED = { counts: null, totalCount: null, nextCursor: null };

const UNFILTERED: HistoryFilters = { searchQuery: '', filterType: 'all', statusFilter: 'all' };

const AT_FIRST: HistoryState = {
  ...UNFILTERED,
  loading: true,
  loadingMore: false,
  pageLoadFailed: false,
  staleDataWarning: null,
  allJobs: [],
  loadedScope: null,
  userProfile: null,
  stats: { toInvoice: 0, owed: 0, paid: 0 },
  ...UNCOUNTED,
};

export const fyStartMonthOf = ({ userProfile }: HistoryState): number =>
  getTaxConfig(userProfile?.country || getCachedCountry()).fyStartMonth;

export const queryOf = (state: HistoryState): HistoryScope => scopeFor(state, fyStartMonthOf(state));

/** The list of one invoices screen. A load is ignored if there is a newer one, or the filters have changed. */
export function createHistoryStore() {
  const { get, set, subscribe } = createStore(AT_FIRST);
  /** False while the screen is out of focus. */
  const isMountedRef = { current: true };
  let loadNumber = 0;
  let quietLoadNumber = 0;
  let scopeInFlight: string | null = null;

  function describeLoad() {
    const [number, scope] = [loadNumber, queryOf(get())];
    const key = scopeKey(scope);
    const isNewest = () => number === loadNumber;
    const isWanted = () => isMountedRef.current && isNewest() && key === scopeKey(queryOf(get()));
    return { scope, key, isNewest, isWanted };
  }

  const show = ({ rows, profile, ...totals }: InvoiceHistoryPage, loadedScope: string): void =>
    set({ ...totals, allJobs: rows, userProfile: profile, loadedScope, staleDataWarning: null });

  /**
   * For a load that nobody has asked for: the list stays as it is until this succeeds, or if it has changed by then.
   * Returns whether the new one is on show. Never throws.
   */
  async function refreshQuietly(): Promise<boolean> {
    quietLoadNumber += 1;
    const number = quietLoadNumber;
    const { scope, key, isWanted } = describeLoad();
    // Of two, only the newer may change the list: the older may lack what this phone has sent since.
    const isNewer = () => number === quietLoadNumber && isWanted();
    const shown = get().allJobs;
    const loaded = await fetchPages(scope, shown.length, isNewer).catch(() => null);
    if (!loaded || !isNewer() || get().allJobs !== shown) return false;
    show(loaded, key);
    return true;
  }

  /** Never throws. */
  async function fetchHistory(): Promise<void> {
    loadNumber += 1;
    const { scope, key, isNewest, isWanted } = describeLoad();
    const shown = get().allJobs;
    const isRefresh = key === get().loadedScope;
    // A refresh brings as many rows as are on show, so that the list doesn't shrink under the user.
    const target = isRefresh ? shown.length : 0;
    scopeInFlight = key;
    set({ loading: true, loadingMore: false, pageLoadFailed: false, ...(!isRefresh && UNCOUNTED) });
    try {
      if (!getCachedUserId()) throw new Error('history_auth_required');
      const loaded = await fetchPages(scope, target, isWanted);
      // If the user has changed a row meanwhile, these may be older. Once the change is written, the list is loaded again.
      if (isWanted() && get().allJobs === shown) show(loaded, key);
    } catch (failure) {
      if (isWanted()) await showWhatIsLeft(isWanted);
      if (isWanted()) warn(failure);
    } finally {
      if (isNewest()) scopeInFlight = null;
      if (isNewest() && isMountedRef.current) set({ loading: false });
    }
  }

  async function showWhatIsLeft(isWanted: () => boolean): Promise<void> {
    set(UNCOUNTED);
    if (get().allJobs.length) return;
    // The caller warns the user in any case.
    const cached = await readCachedHistory().catch(() => null);
    if (cached && isWanted()) set({ allJobs: cached, loadedScope: null });
  }

  /** Never throws. */
  async function loadMore(): Promise<void> {
    const { scope, key, isNewest, isWanted } = describeLoad();
    if (!get().nextCursor || get().loadingMore || scopeInFlight || key !== get().loadedScope) return;
    set({ loadingMore: true });
    try {
      const { rows, profile: _profile, ...totals } = await fetchHistoryPage(scope, get().nextCursor);
      if (!isWanted()) return;
      const allJobs = mergeHistoryRows(get().allJobs, rows);
      set({ ...totals, allJobs, staleDataWarning: null, pageLoadFailed: false });
    } catch (failure) {
      if (!isWanted()) return;
      set({ pageLoadFailed: true });
      warn(failure);
    } finally {
      if (isNewest()) set({ loadingMore: false });
    }
  }

  function warn(failure: unknown): void {
    logFailedRead('job_history_fetch', failure);
    const [title, body] = [t('common.couldntRefreshHistoryTitle'), t('common.couldntRefreshHistoryBody')];
    set({ staleDataWarning: `${title} — ${body}` });
  }

  return {
    get,
    subscribe,
    isLoading: (key: string): boolean => scopeInFlight === key,
    /** These functions stay the same for the screen's whole life. */
    actions: {
      isMountedRef,
      fetchHistory,
      refreshQuietly,
      loadMore,
      setSearchQuery: (searchQuery: string) => set({ searchQuery }),
      setFilterType: (filterType: HistoryFilters['filterType']) => set({ filterType }),
      setStatusFilter: (statusFilter: HistoryFilters['statusFilter']) => set({ statusFilter }),
      clearFilters: () => set(UNFILTERED),
      /** Each row holds its invoice, so this also changes the invoices. */
      setAllJobs: (change: (rows: InvoiceHistoryRow[]) => InvoiceHistoryRow[]) =>
        set({ allJobs: change(get().allJobs) }),
    },
  };
}

/** Reads pages until there are `target` rows, or very many. Returns them as one page, with the totals of the last. */
async function fetchPages(scope: HistoryScope, target: number, isWanted: () => boolean) {
  let rows: InvoiceHistoryRow[] = [];
  let page: InvoiceHistoryPage | undefined;
  do {
    page = await fetchHistoryPage(scope, page?.nextCursor ?? null);
    rows = mergeHistoryRows(rows, page.rows);
  } while (page.nextCursor && rows.length < Math.min(target, MOST_ROWS_REFRESHED) && isWanted());
  return { ...page, rows };
}

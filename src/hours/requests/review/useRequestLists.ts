import { useCallback, useEffect, useRef, useState } from 'react';
import { useReloadOnReturn } from '@/app/useScreenLoad';
import { useOneAtATime } from '@/app/ui/useOneAtATime';
import { subscribeHoursRequests } from '../../requestChanges';
import {
  getCachedHoursHistory,
  getCachedHoursRequests,
  listHoursHistoryPage,
  listHoursRequests,
} from '../decisions';
import type { HoursRequest } from '../types';

export interface RequestList {
  requests: HoursRequest[];
  isLoading: boolean;
  hasFailed: boolean;
  /** Loads the list from its beginning. */
  reload: () => Promise<void>;
  /** Repeats the load that failed. */
  retry: () => Promise<void>;
}

const pendingIn = (requests: readonly HoursRequest[]) =>
  requests.filter(({ status }) => status === 'pending');

/** The requests that wait for the owner: the phone's copy first, then what the backend answers. */
export function usePendingRequests(isActive: boolean): RequestList & { noteFailure: () => void } {
  const [state, setState] = useState({
    requests: [] as HoursRequest[],
    isLoading: isActive,
    hasFailed: false,
  });
  const loads = useRef(0);

  const settle = useCallback((load: number, change: Partial<typeof state>): void => {
    if (load === loads.current) setState((before) => ({ ...before, ...change }));
  }, []);

  /** Returns whether the copy could be read. */
  const readCopy = useCallback(async (): Promise<boolean> => {
    const load = loads.current;
    const copy = await getCachedHoursRequests().catch(() => null);
    settle(load, copy ? { requests: pendingIn(copy) } : { hasFailed: true });
    return !!copy;
  }, [settle]);

  const reload = useCallback(async (): Promise<void> => {
    const load = ++loads.current;
    settle(load, { isLoading: true, hasFailed: false });
    const isReadable = await readCopy();
    if (load !== loads.current) return;
    const answer = await listHoursRequests().catch(() => null);
    // `readCopy` also reads the history's copy. If that is damaged, only loading the history replaces it.
    if (answer && !isReadable) await listHoursHistoryPage().catch(() => {});
    settle(load, { ...(answer && { requests: pendingIn(answer) }), isLoading: false, hasFailed: !answer });
  }, [readCopy, settle]);

  useEffect(() => {
    if (isActive) void reload();
    else void readCopy();
    return () => void (loads.current += 1);
  }, [isActive, reload, readCopy]);
  useEffect(() => subscribeHoursRequests(() => void readCopy()), [readCopy]);
  useReloadOnReturn(() => isActive && reload());

  const noteFailure = () => setState((before) => ({ ...before, hasFailed: true }));
  return { ...state, reload, retry: reload, noteFailure };
}

/** The requests that aren't pending, page by page. */
export function useHistory(): RequestList & { loadMore?: () => Promise<void> } {
  const [{ requests, after }, setPage] = useState<{ requests: HoursRequest[]; after: string | null }>({
    requests: [],
    after: null,
  });
  const [isLoading, setIsLoading] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);
  const [lastCursor, setLastCursor] = useState<string>();
  const hasLoaded = useRef(false);

  useEffect(() => {
    async function readCopy(): Promise<void> {
      const copy = await getCachedHoursHistory();
      setPage((held) => ({
        requests: merged(held.requests, copy.requests),
        // The copy holds only the first page: further ones may be on screen by now.
        after: hasLoaded.current ? held.after : copy.after,
      }));
    }
    // Nothing to report here: if this copy can't be read, `usePendingRequests` shows the failure, as it reads the same
    // copy.
    const read = () => void readCopy().catch(() => {});
    read();
    return subscribeHoursRequests(read);
  }, []);

  const load = useOneAtATime(async (cursor?: string) => {
    setLastCursor(cursor);
    setIsLoading(true);
    setHasFailed(false);
    try {
      const page = await listHoursHistoryPage(cursor);
      // Adds what was decided on this phone, in case the first page lacks it.
      const kept = cursor ? [] : (await getCachedHoursHistory()).requests;
      hasLoaded.current = true;
      setPage((held) => ({
        requests: merged(cursor ? held.requests : [], [...page.requests, ...kept]),
        after: page.after,
      }));
    } catch {
      setHasFailed(true);
    }
    setIsLoading(false);
  });

  return {
    requests,
    isLoading,
    hasFailed,
    reload: () => load(),
    retry: () => load(lastCursor),
    loadMore: after ? () => load(after) : undefined,
  };
}

/** Each request once: a newer copy takes the place of the held one. */
const merged = (held: readonly HoursRequest[], more: readonly HoursRequest[]): HoursRequest[] => [
  ...new Map([...held, ...more].map((request) => [request.id, request])).values(),
];

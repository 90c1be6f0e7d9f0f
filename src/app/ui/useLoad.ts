import { useCallback, useEffect, useRef, useState, type DependencyList } from 'react';
import { humanizeDbError } from '@/core/dbErrors';
import { isOfflineFailure } from '@/core/net';
import { t } from '@/i18n/messages';
import { useStableCallback } from './useStableCallback';

interface Loaded<Data> {
  /**
   * The `reload` that loaded the data. When the dependencies change, `useLoad` makes a new `reload`, and so knows that
   * the data belongs to the old dependencies.
   */
  reload?: () => Promise<void>;
  /** Undefined until a load with these dependencies succeeds. */
  data?: Data;
  /** Why the last attempt failed, in words, or empty. */
  failure: string;
  isLoading: boolean;
  /** The last good data, whichever dependencies it was loaded for. */
  latest?: Data;
}

const NOTHING = { data: undefined, failure: '', isLoading: true };

/** The usual text for a lost connection says that nothing was changed, which makes no sense for a load. */
const wordsFor = (error: unknown): string =>
  isOfflineFailure(error) ? t('common.connectionRetry') : humanizeDbError(error);

/**
 * Loads when the view opens and when a dependency changes, such as a client's id. If a reload fails, the last good data
 * stays. `latest` keeps the former client's data until the new client's is loaded. A long load can ask `isCurrent`
 * whether anybody still waits for it. For what a screen shows, use `useScreenLoad`.
 */
export function useLoad<Data>(load: (isCurrent: () => boolean) => Promise<Data>, deps: DependencyList) {
  const [loaded, setLoaded] = useState<Loaded<Data>>(NOTHING);
  const attempts = useRef(0);

  const reload = useCallback(async function reload(): Promise<void> {
    const attempt = ++attempts.current;
    const isCurrent = () => attempt === attempts.current;
    // Until the first answer comes, `useLoad` returns `NOTHING` anyway, so the state needn't change.
    setLoaded((before) =>
      before.reload === reload
        ? { ...before, failure: before.data === undefined ? '' : before.failure, isLoading: true }
        : before,
    );
    try {
      const data = await load(isCurrent);
      if (isCurrent()) setLoaded({ reload, data, latest: data, failure: '', isLoading: false });
    } catch (error) {
      const failure = wordsFor(error);
      if (!isCurrent()) return;
      setLoaded((before) => ({
        ...(before.reload === reload ? before : { latest: before.latest }),
        reload,
        failure,
        isLoading: false,
      }));
    }
    // eslint-disable-next-line react/exhaustive-deps, react/use-memo -- the caller names them
  }, deps);

  useEffect(() => {
    void reload();
    return () => void (attempts.current += 1);
  }, [reload]);

  const { data, failure, isLoading } = loaded.reload === reload ? loaded : NOTHING;
  // A save may end after the dependencies have changed. Its `reload` then loads what is shown by now.
  return { data, latest: loaded.latest, failure, isLoading, reload: useStableCallback(reload) };
}

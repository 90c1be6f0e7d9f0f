import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useEffect, useRef, useState } from 'react';
import { logger } from '@/core/logging/logger';
import { type ClientLists, keptIfSame, NO_LISTS } from '../clientLists';
import type { FailedReads } from './emptyStates';
import { loadClients, type ClientsFound } from './loadClients';

export interface ClientsState {
  lists: ClientLists;
  unknown: FailedReads;
  /** The last load found no network. */
  isOffline: boolean;
  /** Also true before the first load has begun. */
  isLoading: boolean;
}

const AT_FIRST: ClientsState = {
  lists: NO_LISTS,
  unknown: { clients: false, archived: false, owing: false, autopay: false },
  isOffline: false,
  isLoading: true,
};

const withProgress = (state: ClientsState, progress: ClientsFound): ClientsState => ({
  ...state,
  lists: {
    ...state.lists,
    ...progress.lists,
    clients: keptIfSame(state.lists.clients, progress.lists?.clients),
  },
  unknown: { ...state.unknown, ...progress.unknown },
  isOffline: progress.isOffline ?? state.isOffline,
});

/** The business's clients, loaded whenever the screen comes to the front. If a read fails, the old list stays. */
export function useClients() {
  const [state, setState] = useState(AT_FIRST);
  const loads = useRef(0);

  const reload = useCallback((): void => {
    const load = ++loads.current;
    // An older load may have read the clients before the save that started this load.
    const isNewest = () => load === loads.current;
    const change = (next: (before: ClientsState) => ClientsState) => isNewest() && setState(next);

    change((before) => ({ ...before, isLoading: true }));
    void loadClients((progress) => change((before) => withProgress(before, progress)), isNewest).then(() =>
      change((before) => ({ ...before, isLoading: false })),
    );
  }, []);

  useFocusEffect(reload);
  useEffect(() => () => void (loads.current += 1), []);
  useEmptyListLog(state);

  return { ...state, reload };
}

/** Logs that the business has no clients, but not again at each reload. */
function useEmptyListLog({ lists, unknown, isLoading }: ClientsState): void {
  const isLogged = useRef(false);
  useEffect(() => {
    if (lists.clients.length) isLogged.current = false;
    else if (!isLoading && !unknown.clients && !isLogged.current) {
      isLogged.current = true;
      logger.logEvent('client_list_empty_viewed', { archivedCount: lists.archived.length });
    }
  }, [lists, unknown, isLoading]);
}

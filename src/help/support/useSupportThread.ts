import { useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { getAppState, onAppStateChange } from '@/platform/appState';
import { identityKey } from '../identityKey';
import { mergeSupportRows } from './mergeSupportRows';
import { createThreadStore } from './supportThread';

const POLL_MS = 15_000;

/**
 * The member's conversation with our support people, kept fresh while it is `active`. Each load marks the replies as
 * read, and calls `onRead`.
 */
export function useSupportThread(active: boolean, onRead: () => void) {
  const tellRead = useStableCallback(onRead);
  const [thread, setThread] = useState(() => createThreadStore(tellRead));
  if (thread.identity !== identityKey()) setThread(createThreadStore(tellRead));

  useEffect(() => {
    if (!active) return;
    let isOpen = true;
    void thread.restore().then(() => {
      if (isOpen) return thread.refresh();
    });
    const poll = setInterval(() => getAppState() === 'active' && void thread.refresh(), POLL_MS);
    const stopFollowing = onAppStateChange((state) => state === 'active' && void thread.refresh());
    return () => {
      isOpen = false;
      clearInterval(poll);
      stopFollowing();
    };
  }, [active, thread]);

  const { messages, outbox, status, loaded, loadError } = useSyncExternalStore(thread.subscribe, thread.get);
  const rows = useMemo(() => mergeSupportRows(messages, outbox), [messages, outbox]);
  const { isReady, refresh, send, retry } = thread;
  return { rows, status, loaded, loadError, isReady, refresh, send, retry };
}

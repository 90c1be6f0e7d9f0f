import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useLayoutEffect, useState } from 'react';
import { useOneAtATime } from '@/app/ui/useOneAtATime';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { confirmDialog, toast, toastError, toastSuccess } from '@/core/dialogs';
import { getCachedUserId, onAuthCachesCleared } from '@/core/identity';
import { t, type TextKey, tPlural } from '@/i18n/messages';
import type { BankConnection } from '../../../supabase/functions/_shared/bank/types';
import {
  type BankRefresh,
  disconnectBank,
  reconcileBankConnections,
  resetReconcileThrottle,
  syncBankConnections,
} from './connectionsData';
import { hasNewActiveBank, linkBank } from './linkBank';

export interface BanksListener {
  /** Called with each list that the card shows, including the first. */
  onConnections?: (connections: BankConnection[]) => void;
  onReadFailed?: () => void;
  /** A bank was linked, disconnected or refreshed. */
  onChanged?: () => void;
}

type Running = { name: 'link' | 'sync' } | { name: 'disconnect'; id: string };

/** The last list, shown at once when the card opens again. */
let known: { userId: string | null; connections: BankConnection[] } | null = null;
/** Only the newest read counts. An older one may still list a bank that was disconnected since. */
let newestRead = 0;

export function resetConnectedBanksCache(): void {
  known = null;
}
onAuthCachesCleared(resetConnectedBanksCache);

const knownConnections = () => (known && known.userId === getCachedUserId() ? known.connections : null);

/** The linked accounts, and what the owner can do with them: one thing at a time. */
export function useConnectedBanks(listener: BanksListener) {
  const [connections, setConnections] = useState(knownConnections);
  const [running, setRunning] = useState<Running | null>(null);

  const tellConnections = useStableCallback((list: BankConnection[]) => listener.onConnections?.(list));
  // A layout effect: otherwise the sample would show for a moment beside the linked bank.
  useLayoutEffect(() => {
    if (connections) tellConnections(connections);
  }, [connections, tellConnections]);

  function show(userId: string | null, list: BankConnection[]): void {
    if (getCachedUserId() !== userId) return;
    newestRead += 1;
    known = { userId, connections: list };
    setConnections(list);
  }

  const read = useStableCallback(async (force: boolean): Promise<void> => {
    const userId = getCachedUserId();
    const turn = ++newestRead;
    if (force) resetReconcileThrottle();
    const list = await reconcileBankConnections({ force });
    if (turn !== newestRead || getCachedUserId() !== userId) return;
    if (!list) return listener.onReadFailed?.();
    const before = knownConnections();
    show(userId, list);
    // The bank has confirmed a link late, and its payments were imported during this read.
    if (before && hasNewActiveBank(before, list)) listener.onChanged?.();
  });
  useFocusEffect(useCallback(() => void read(false), [read]));

  const run = useOneAtATime(async (task: () => Promise<void>) => {
    try {
      await task();
    } finally {
      setRunning(null);
    }
  });

  const link = () =>
    run(async () => {
      setRunning({ name: 'link' });
      const userId = getCachedUserId();
      const result = await linkBank({ before: connections });
      if (!result.ok) {
        if (!result.canceled) toastError(t(failureKey(result.code, 'bankFeed.linkFailed')));
        return void read(true);
      }
      show(userId, result.connections);
      tellAdded(result.added);
      listener.onChanged?.();
    });

  const disconnect = ({ id }: BankConnection) =>
    run(async () => {
      const isSure = await confirmDialog({
        title: t('bankFeed.linkDisconnectTitle'),
        message: t('bankFeed.linkDisconnectBody'),
        confirmText: t('bankFeed.linkDisconnect'),
        destructive: true,
      });
      if (!isSure) return;
      setRunning({ name: 'disconnect', id });
      if (!(await disconnectBank(id))) return toastError(t('bankFeed.disconnectFailed'));
      await read(true);
      listener.onChanged?.();
    });

  const refresh = () =>
    run(async () => {
      setRunning({ name: 'sync' });
      const userId = getCachedUserId();
      const result = await syncBankConnections(undefined, true);
      if (!result.ok) return toastError(t(failureKey(result.code, 'bankFeed.syncFailed')));
      show(userId, result.connections);
      if (result.added > 0) tellAdded(result.added);
      else if (result.refresh) toast(t(REFRESH_KEYS[result.refresh]));
      listener.onChanged?.();
    });

  return { connections, running, link, disconnect, refresh };
}

function tellAdded(count: number): void {
  if (count > 0) toastSuccess(tPlural('bankFeed.linkAdded', count));
}

const REFRESH_KEYS: Record<BankRefresh, TextKey> = {
  requested: 'bankFeed.refreshRequested',
  unconfirmed: 'bankFeed.refreshRequested',
  already_today: 'bankFeed.refreshAlreadyToday',
  busy: 'bankFeed.refreshNotNow',
  failed: 'bankFeed.refreshNotNow',
};

const FAILURE_KEYS = new Map<string, TextKey>([
  ['needs_new_build', 'bankFeed.linkNeedsBuild'],
  ['bank_feeds_not_configured', 'bankFeed.linkNotConfigured'],
  ['bank_feed_link_expired', 'bankFeed.linkExpired'],
]);

const failureKey = (code: string, otherwise: TextKey): TextKey => FAILURE_KEYS.get(code) ?? otherwise;

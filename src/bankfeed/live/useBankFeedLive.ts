import { useEffect, useMemo, useRef, useState } from 'react';
import { useReloadOnReturn } from '@/app/useScreenLoad';
import { useIsMounted } from '@/app/ui/useIsMounted';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { confirmDialog, toastError } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import type { LiveFeed } from '../../../supabase/functions/_shared/bank/types';
import { UNKNOWN_FAILURE } from '../connections/bankFeedCall';
import {
  feedAction,
  type FeedActionName,
  type FeedActionOptions,
  loadLiveFeed,
} from '../connections/liveFeedData';
import { liveFeedMessage } from './feedMessages';
import { asksOwner, isMatched, splitNeedsYou, toInvoices, toPayments } from './feedModel';

/**
 * Loads the bank feed, also when `reloadKey` or `focus` changes. `onMissed` is called if the backend may have stored the
 * owner's answer to a payment, but didn't confirm it.
 */
export function useBankFeedLive(reloadKey: number, onMissed?: () => void, focus?: string) {
  const [feed, setFeed] = useState<LiveFeed>();
  const [isLoading, setIsLoading] = useState(true);
  const [failed, setFailed] = useState(false);
  const [busy, setBusy] = useState<string>();
  const isAnswering = useRef(false);
  const isMounted = useIsMounted();
  const begun = useRef(0);
  /**
   * Loads are numbered as they begin. The results of loads up to this number are ignored, as the feed on screen is at
   * least as new.
   */
  const outdated = useRef(0);

  function show(next: LiveFeed, load: number): void {
    outdated.current = load;
    setFeed(next);
    setFailed(false);
  }

  const reload = useStableCallback(async (): Promise<void> => {
    const load = ++begun.current;
    setIsLoading(true);
    setFailed(false);
    const answer = await loadLiveFeed();
    if (!isMounted.current) return;
    if (load === begun.current) setIsLoading(false);
    if (load <= outdated.current) return;
    if (answer.ok) show(answer.feed, load);
    else if (load === begun.current) setFailed(true);
  });

  // A new `focus` reloads too: a notice can be about a payment that arrived after the last load.
  // eslint-disable-next-line react/exhaustive-deps -- each new key or focus asks again
  useEffect(() => void reload(), [reload, reloadKey, focus]);
  useReloadOnReturn(reload);

  /** Sends the owner's answer, unless another is being sent. Returns whether the backend confirmed it. */
  const act = useStableCallback(
    async (action: FeedActionName, lineId: string, options?: FeedActionOptions): Promise<boolean> => {
      if (isAnswering.current) return false;
      isAnswering.current = true;
      setBusy(lineId);
      try {
        let answer = await feedAction(action, lineId, options);
        const mayBeDuplicate = !answer.ok && answer.code === 'bank_feed_possible_duplicate';
        if (mayBeDuplicate && action === 'confirm' && isMounted.current) {
          const isAnother = await confirmDialog({
            title: t('bankFeed.duplicateTitle'),
            message: t('bankFeed.duplicateBody'),
            confirmText: t('bankFeed.duplicateConfirm'),
          });
          if (!isAnother || !isMounted.current) return false;
          answer = await feedAction(action, lineId, { ...options, overrideDuplicate: true });
        }
        // The owner learns the outcome even after leaving the screen.
        if (answer.ok) {
          show(answer.feed, begun.current);
          return true;
        }
        toastError(liveFeedMessage(answer.code));
        const mayBeTaken = answer.code === UNKNOWN_FAILURE;
        void reload().then(() => mayBeTaken && onMissed?.());
        return false;
      } finally {
        isAnswering.current = false;
        setBusy(undefined);
      }
    },
  );

  const shown = useMemo(() => linesOf(feed), [feed]);
  return { feed, isLoading, failed, busy, reload, act, ...shown };
}

function linesOf(feed?: LiveFeed) {
  const payments = feed ? toPayments(feed) : [];
  const asking = splitNeedsYou(payments, feed?.transactions ?? []);
  const counts = {
    matched: payments.filter(isMatched).length,
    needsYes: asking.needsYou.length,
    waiting: payments.filter(({ action }) => action === 'waiting').length,
  };
  const others = payments.filter((payment) => !isMatched(payment) && !asksOwner(payment));
  return { payments, invoices: feed ? toInvoices(feed) : [], ...asking, others, counts };
}

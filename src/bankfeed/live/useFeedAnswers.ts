import { useEffect } from 'react';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { confirmDialog, toastSuccess } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import type { FeedActionName, FeedActionOptions } from '../connections/liveFeedData';
import type { FeedPayment } from '../types';
import type { useBankFeedLive } from './useBankFeedLive';
import type { WhoPaidExtra } from './whoPaid/useWhoPaid';

type Act = ReturnType<typeof useBankFeedLive>['act'];

/** The owner's answers to a payment. `onChanged` is called after each answer that the backend took. */
export function useFeedAnswers(act: Act, onChanged?: () => void) {
  async function change(
    action: FeedActionName,
    payment: FeedPayment,
    options?: FeedActionOptions,
  ): Promise<boolean> {
    const isTaken = await act(action, payment.id, options);
    if (isTaken) onChanged?.();
    return isTaken;
  }

  async function confirm(
    payment: FeedPayment,
    invoiceId: string,
    remember: boolean,
    extra?: WhoPaidExtra,
  ): Promise<void> {
    const isTaken = await change('confirm', payment, { invoiceId, remember, ...extra });
    if (isTaken) toastSuccess(t('bankFeed.liveConfirmed'));
  }

  async function undo(payment: FeedPayment): Promise<void> {
    const isSure = await confirmDialog({
      title: t('bankFeed.undoTitle'),
      message: t('bankFeed.undoBody'),
      confirmText: t('bankFeed.undo'),
      destructive: true,
    });
    if (isSure) await change('undo', payment);
  }

  return { change, confirm, undo };
}

/** Outlives the feed, which mounts anew each time its sheet opens, still with the notice that led to it. */
const askedNotices = new Set<string>();

/** Calls `ask` once for each notice, as soon as `canAsk` is true. */
export function useAskOnce(notice: string | undefined, canAsk: boolean, ask: () => void): void {
  const askNow = useStableCallback(ask);
  useEffect(() => {
    if (!notice || !canAsk || askedNotices.has(notice)) return;
    askedNotices.add(notice);
    askNow();
  }, [notice, canAsk, askNow]);
}

/*
 * Loads one client's message history for the screen, marks its unseen texts as read and cancels
 * texts that wait on the server. The sources of the last load are kept and handed to the next one,
 * which falls back on them where a read fails. A cancel ends with a new load, whatever its result.
 */
import { useRef, useState } from 'react';
import { useNeedsYou } from '@/app/attention/needsYou';
import { useLoad } from '@/app/ui/useLoad';
import { useBusy } from '@/app/ui/useOneAtATime';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { cancelHeldSms, smsReasonText } from '../serverSms';
import { markSmsRead } from '../smsInboxData';
import { historyEntries } from './entries';
import { type MessageSources, fetchMessageSources } from './historyData';

export function useMessageHistory(clientId: string, refreshKey: number) {
  const language = useLanguage();
  const { refresh: recountAlerts } = useNeedsYou();
  const [reloads, setReloads] = useState(0);
  const [cancelFailure, setCancelFailure] = useState<string | null>(null);
  const [isCancelling, whileCancelling] = useBusy();
  const known = useRef<{ clientId: string; sources: MessageSources }>(undefined);

  const load = useStableCallback(async () => {
    // Rows of another client must not stand in for this one's, so they count only if the id is the
    // same.
    const before = known.current?.clientId === clientId ? known.current.sources : undefined;
    const sources = await fetchMessageSources(clientId, before);
    if (!sources) return [];
    known.current = { clientId, sources };
    // A match proves that there is a first text, and `texts` come newest first, so `texts[0]` is
    // the newest one.
    if (sources.texts.some(isUnseen)) {
      // Up to the newest text that is shown: one that has arrived since stays unread.
      void markSmsRead(clientId, sources.texts[0]!.created_at).then(recountAlerts);
    }
    return historyEntries(sources);
  });
  // The last three are there to load again when they change. The language is among them because
  // the entries hold translated words.
  const { data, latest } = useLoad(load, [load, clientId, refreshKey, reloads, language]);

  const reload = () => setReloads((count) => count + 1);

  const cancel = (messageId: string) =>
    whileCancelling(async () => {
      setCancelFailure(null);
      const isCancelled = await cancelHeldSms(messageId);
      if (isCancelled === null) setCancelFailure(t('sms.setupFailed', { reason: smsReasonText('network') }));
      else if (!isCancelled) setCancelFailure(t('sms.cancelFailed'));
      // Also after a failure, as the text may no longer be waiting.
      reload();
    });

  return { entries: latest ?? [], isLoading: !data, reload, cancel, isCancelling, cancelFailure };
}

/**
 * A text that was sent out counts only if it failed and has a `surfaced_at`; a delivered one never
 * does.
 */
const isUnseen = ({ read_at, direction, surfaced_at, status }: MessageSources['texts'][number]): boolean =>
  !read_at && (direction === 'in' || (!!surfaced_at && (status === 'failed' || status === 'undelivered')));

/*
 * Draws one client's history with its loading, empty and failure states. `useMessageHistory` reads
 * the entries and cancels texts, while this component only remembers which entries are unfolded.
 * Entries that the hook still holds during a new read stay visible under the loading sign.
 */
import { useState } from 'react';
import { Text } from 'react-native';
import { Button } from '@/app/ui/Button';
import { EmptyState } from '@/app/ui/EmptyState';
import { InlineError } from '@/app/ui/InlineError';
import { Loading } from '@/app/ui/Loading';
import { useTextStyles } from '@/app/ui/textStyles';
import { t } from '@/i18n/messages';
import { HistoryEntry } from './ui/HistoryEntry';
import { useMessageHistory } from './useMessageHistory';

interface Props {
  clientId: string;
  /** The list is read again whenever this changes. */
  refreshKey?: number;
}

/** The messages to a client, and the client's replies. Showing a reply here marks it as read. */
export function ClientMessageHistory({ clientId, refreshKey = 0 }: Props) {
  const history = useMessageHistory(clientId, refreshKey);
  // While one text is being cancelled, no entry gets an `onCancel`, so a second cancellation can't
  // start from the list.
  const { entries, isLoading, isCancelling } = history;
  // Kept by entry id, not by position, so an unfolded entry stays so when a new read moves it. An
  // id that is missing counts as folded.
  const [opened, setOpened] = useState<Record<string, boolean>>({});
  const { hint } = useTextStyles();

  return (
    <>
      {isLoading ? <Loading /> : null}
      {isLoading || entries.length ? null : <EmptyState text={t('phase6.noMessages')} />}
      <InlineError message={history.cancelFailure} />
      {isLoading ? null : <Text style={hint}>{t('phase6.historyIncomplete')}</Text>}
      {entries.map((entry) => (
        <HistoryEntry
          key={entry.id}
          entry={entry}
          isOpen={!!opened[entry.id]}
          onToggle={() => setOpened({ ...opened, [entry.id]: !opened[entry.id] })}
          onCancel={isCancelling ? undefined : (messageId) => void history.cancel(messageId)}
        />
      ))}
      {isLoading ? null : <Button label={t('phaseB2.refresh')} variant="quiet" onPress={history.reload} />}
    </>
  );
}

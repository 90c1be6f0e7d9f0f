/*
 * Shows the owner the requests to correct hours and lets them open one for a decision, with a
 * switch between the pending requests and the history. The outer component checks who is signed
 * in; the inner one holds both lists and the review. One FlatList renders whichever list is
 * chosen, so its loading, failure and refresh states come from the same source as its rows. A tap
 * on a row goes to `review.open`, and the callback given to `useReview` then brings the lists up
 * to date.
 */
import { useState } from 'react';
import { FlatList, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Button } from '@/app/ui/Button';
import { EmptyState } from '@/app/ui/EmptyState';
import { LinkButton } from '@/app/ui/LinkButton';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { RetryRow } from '@/app/ui/RetryRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { resolveBusinessTz } from '@/core/businessDay';
import { t } from '@/i18n/messages';
import { PullToReload } from '@/platform/pullToReload';
import { RequestRow } from './review/RequestRow';
import { ReviewSheet } from './review/ReviewSheet';
import { useHistory, usePendingRequests } from './review/useRequestLists';
import { useReview } from './review/useReview';
import { currentHoursIdentity, isOwner } from './scope';

interface Props {
  active?: boolean;
  /** Called after a request was decided. */
  onResolved: () => Promise<void>;
}

/** What the crew asks to have corrected in their hours. The owner alone decides. */
export function HoursRequestsPanel({ active = true, onResolved }: Props) {
  const member = currentHoursIdentity();
  // The check sits outside `Requests`, so for anyone but the owner none of its hooks run and
  // neither list is set up.
  if (!member || !isOwner(member)) return null;
  // The `key` resets the panel each time it is shown.
  return <Requests key={String(active)} active={active} onResolved={onResolved} />;
}

function Requests({ active, onResolved }: Required<Props>) {
  const texts = useTextStyles();
  const { bottom } = useSafeAreaInsets();
  const [isHistory, setIsHistory] = useState(false);
  // Both list hooks run whichever list is shown, because React needs the same hooks on every
  // render.
  const pending = usePendingRequests(active);
  const history = useHistory();
  const review = useReview(async () => {
    // The pending list is reloaded before the parent is told. A rejection of `onResolved` is
    // handed to `pending.noteFailure`, so it is noted with the list's own failures.
    await pending.reload();
    await onResolved().catch(pending.noteFailure);
  });
  const { requests, isLoading, hasFailed, reload, retry } = isHistory ? history : pending;
  const zone = resolveBusinessTz();

  function toggle(): void {
    setIsHistory(!isHistory);
    // `isHistory` is still the value of this render, so false means that the history is about to
    // be shown. It is loaded again on each such switch; going back to the pending requests starts
    // no load here.
    if (!isHistory) void history.reload();
  }

  return (
    <>
      <FlatList
        data={requests}
        keyExtractor={({ id }) => id}
        renderItem={({ item }) => (
          <RequestRow request={item} zone={zone} onOpen={() => void review.open(item)} />
        )}
        ListHeaderComponent={
          <View style={styles.top}>
            <View style={styles.header}>
              <Text role="heading" style={[texts.title, styles.title]}>
                {t(isHistory ? 'crewHours.requestHistory' : 'crewHours.requests')}
              </Text>
              <LinkButton
                label={t(isHistory ? 'crewHours.requests' : 'crewHours.requestHistory')}
                onPress={toggle}
              />
            </View>
            {hasFailed && requests.length ? (
              <RetryRow message={t('crewHours.requestsLoadFailed')} onRetry={() => void retry()} />
            ) : null}
          </View>
        }
        ListEmptyComponent={
          isLoading ? (
            <Loading />
          ) : hasFailed ? (
            <LoadFailed message={t('crewHours.requestsLoadFailed')} onRetry={() => void retry()} />
          ) : (
            <EmptyState text={t(isHistory ? 'crewHours.noRequestHistory' : 'crewHours.noRequests')} />
          )
        }
        ListFooterComponent={
          isHistory && history.loadMore ? (
            <Button
              variant="quiet"
              label={t('crewHours.loadMore')}
              busy={isLoading}
              onPress={() => void history.loadMore?.()}
            />
          ) : undefined
        }
        refreshControl={
          <PullToReload refreshing={isLoading && requests.length > 0} onRefresh={() => void reload()} />
        }
        contentContainerStyle={[styles.list, { paddingBottom: bottom + Spacing.lg }]}
      />
      <ReviewSheet review={review} zone={zone} />
    </>
  );
}

/**
 * `flexGrow` lets the content fill the list's height when there are few rows or none.
 */
const styles = StyleSheet.create({
  list: { flexGrow: 1, gap: Spacing.md, padding: Spacing.md },
  top: { gap: Spacing.sm },
  header: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
  title: { flex: 1 },
});

import { type ReactNode, useEffect, useMemo, useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { TapGuard } from '@/app/ui/TapGuard';
import { Spacing } from '@/app/ui/theme';
import { useSameValue } from '@/app/ui/useSameValue';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { PullToReload } from '@/platform/pullToReload';
import { routeStopsOf } from '../cards/routeStops';
import { SkippedStops } from '../cards/SkippedStops';
import { SkippedDayHeader, SkippedRow } from '../deleting/SkippedRows';
import { isHeadingRow } from '@/scheduling/dayRun';
import type { StatusTab } from '../types';
import { emptyCaseOf } from './emptyCase';
import { EmptyList } from './EmptyList';
import type { RunListProps } from './props';
import { completedRows, LEADING_ROWS, withLeadingRows, type ListRow, pendingRows, skippedRows } from './rows';
import { ScrollTopPill } from './ScrollTopPill';
import { SkippedTools } from './SkippedTools';
import { StatusTabs } from './StatusTabs';
import { ToInvoiceStrip } from './ToInvoiceStrip';
import { useListScroll } from './useListScroll';
import { useTapPause } from './useTapPause';

// The list's header is row 0.
const STICKY_TABS = [1];

export function JobList(props: RunListProps) {
  const { scope, header, tab, displayRun, counts, deleting } = props;
  const { list, isScrolledDown, onScroll, onHeaderLayout, toTop, toFirstRow } = useListScroll();
  const [isPulled, setIsPulled] = useState(false);

  const rows = useMemo(() => {
    if (tab === 'pending') return pendingRows(displayRun);
    return tab === 'completed'
      ? completedRows(counts.completedTodayJobs)
      : skippedRows(deleting.visibleSkipped);
  }, [tab, displayRun, counts.completedTodayJobs, deleting.visibleSkipped]);
  const isSettling = useTapPause(
    `${scope.day} ${tab}`,
    rows.map(({ key }) => key),
  );

  // A booking shows its own day, whose shorter list would leave only empty space in sight.
  const showDay = useStableCallback(toFirstRow);
  useEffect(showDay, [scope.day, showDay]);

  function changeTab(next: StatusTab): void {
    toFirstRow();
    props.onTab(next);
  }

  // `data.loading` is true only while no jobs are shown, so a pull has a state of its own.
  async function reload(): Promise<void> {
    setIsPulled(true);
    await scope.data.fetchRemoteData();
    setIsPulled(false);
  }

  const jobCount = displayRun.filter((row) => !isHeadingRow(row)).length;
  return (
    <>
      <FlatList
        ref={list}
        data={withLeadingRows(rows)}
        renderItem={({ item }) => <Row {...props} row={item} isSettling={isSettling} onTab={changeTab} />}
        ListHeaderComponent={<View onLayout={onHeaderLayout}>{header}</View>}
        ListFooterComponent={
          tab === 'pending' ? (
            <SkippedStops stops={routeStopsOf(scope).skipped} onUndo={props.onUndoVisit} />
          ) : undefined
        }
        ListFooterComponentStyle={styles.inset}
        stickyHeaderIndices={STICKY_TABS}
        initialNumToRender={LEADING_ROWS.length + 12}
        maxToRenderPerBatch={8}
        windowSize={5}
        // Android loses the touches of a sticky row, and may crash, when it clips the others.
        removeClippedSubviews={false}
        keyboardShouldPersistTaps="handled"
        onScroll={onScroll}
        scrollEventThrottle={200}
        refreshControl={<PullToReload refreshing={scope.data.loading || isPulled} onRefresh={reload} />}
        contentContainerStyle={styles.content}
      />
      {tab === 'pending' && jobCount ? (
        <ScrollTopPill isShown={isScrolledDown} jobCount={jobCount} onPress={toTop} />
      ) : null}
    </>
  );
}

function Row({ row: given, isSettling, ...props }: RunListProps & { row: ListRow; isSettling: boolean }) {
  const { cards, deleting } = props;
  // Each tap and each load makes new row objects. For an unchanged row the old object is kept, so that its card isn't
  // rendered again.
  const row = useSameValue(given);
  const placed = (card: ReactNode) => (
    <View style={styles.inset}>
      {card}
      {isSettling ? <TapGuard /> : null}
    </View>
  );
  switch (row.kind) {
    case 'tabs':
      return <StatusTabs tab={props.tab} counts={tabCounts(props)} onChange={props.onTab} />;
    case 'tools':
      return <Tools {...props} />;
    case 'empty':
      return <Empty {...props} />;
    case 'pending':
      return placed(cards.renderRow(row.entry, row.index));
    case 'completed':
      return placed(cards.renderJobCard(row.job));
    case 'day':
      return (
        <View style={styles.inset}>
          <SkippedDayHeader day={row.day} />
        </View>
      );
    case 'skipped':
      return placed(
        <SkippedRow
          job={row.job}
          selected={deleting.selectedSkippedIds.has(row.job.id)}
          onToggle={deleting.toggleSkipped}
        >
          {cards.renderJobCard(row.job)}
        </SkippedRow>,
      );
  }
}

const tabCounts = ({ counts, deleting }: RunListProps) => ({
  pending: counts.pendingJobs.length,
  completed: counts.completedTodayJobs.length,
  skipped: deleting.visibleSkipped.length,
});

function Tools({ tab, counts, deleting, onReviewInvoices }: RunListProps) {
  if (tab === 'skipped') return <SkippedTools deleting={deleting} />;
  return (
    <View style={styles.tools}>
      {tab === 'completed' ? (
        <ToInvoiceStrip completed={counts.completedTodayJobs} onPress={onReviewInvoices} />
      ) : null}
    </View>
  );
}

function Empty(props: RunListProps) {
  const { scope, tab, activeClientCount, isGuideActive, onAddClient } = props;
  const { hasDayJobs, loading, rawJobs, isOffline, userProfile: profile, fetchRemoteData } = scope.data;
  const emptyCase = emptyCaseOf(tab, {
    counts: tabCounts(props),
    hasDayJobs,
    // While `rawJobs` still has another day's jobs, `loading` is false, although this day's jobs are being read.
    isLoading: loading || rawJobs.length > 0,
    isOffline,
    profile,
    activeClientCount,
    isGuideActive,
  });
  return (
    <EmptyList
      emptyCase={emptyCase}
      onRetry={() => void fetchRemoteData()}
      onCloseDay={() => scope.modals.setDayClosureVisible(true)}
      onAddClient={onAddClient}
    />
  );
}

const styles = StyleSheet.create({
  // Lets the last card scroll clear of the thumb and the keyboard.
  content: { paddingBottom: 500 },
  inset: { paddingHorizontal: Spacing.md },
  tools: { paddingBottom: Spacing.xs },
});

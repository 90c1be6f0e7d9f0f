import { useContext, useMemo } from 'react';
import { ActivityIndicator, FlatList, StyleSheet, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { TAX_REPORT_ENABLED } from '@/app/menu/switches';
import { ADD_BUTTON_ROOM } from '@/app/ui/AddButton';
import { Button } from '@/app/ui/Button';
import { EmptyState } from '@/app/ui/EmptyState';
import { DISMISS_MODE } from '@/app/ui/KeyboardSafeScrollView';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { Spacing } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { t } from '@/i18n/messages';
import { PullToReload } from '@/platform/pullToReload';
import { useCardSize } from '@/run/cards/cardSize';
import { TaxSnapshotModal } from '@/tax/snapshot/TaxSnapshotModal';
import { canOpenTaxSnapshot } from '@/tax/snapshotPermission';
import { useRecordedJobTimes } from '@/timer/useRecordedJobTimes';
import { invoiceEmptyStateKey } from '../history/emptyState';
import { InvoiceWorkspaceActions } from '../history/ui/InvoiceWorkspaceActions';
import { InvoiceWorkspaceSearch } from '../history/ui/InvoiceWorkspaceSearch';
import type { JobHistoryData } from '../history/useJobHistoryData';
import { rowsMatching } from '../rows';
import type { Workspace } from '../useWorkspace';
import { InvoiceListHeader } from './InvoiceListHeader';
import { InvoiceRow, useRowHandlers } from './InvoiceRow';
import { PeriodPicker } from './PeriodPicker';

export function InvoicesTab({ workspace }: { workspace: Workspace }) {
  const { history, newInvoice } = workspace;
  const bottomInset = useContext(SafeAreaInsetsContext)?.bottom ?? 0;
  // The reports button is only for builds without the tax screen, which shows more.
  const hasReports = !TAX_REPORT_ENABLED && workspace.seeFinances && canOpenTaxSnapshot();
  return (
    <>
      <View style={styles.search}>
        <InvoiceWorkspaceSearch search={history.searchQuery} onSearch={history.setSearchQuery} />
      </View>
      <InvoiceList workspace={workspace} />
      <InvoiceWorkspaceActions
        bottomInset={bottomInset}
        onCreate={newInvoice.openPicker}
        onReports={hasReports ? () => workspace.openSheet({ name: 'taxSnapshot' }) : undefined}
      />
      <PeriodPicker
        visible={workspace.sheet?.name === 'period'}
        fyStartMonth={history.fyStartMonth}
        selected={history.filterType}
        onSelect={history.setFilterType}
        onClose={() => workspace.closeSheet('period')}
      />
      <TaxSnapshotModal
        visible={workspace.sheet?.name === 'taxSnapshot'}
        onClose={() => workspace.closeSheet('taxSnapshot')}
      />
    </>
  );
}

function InvoiceList({ workspace }: { workspace: Workspace }) {
  const { history } = workspace;
  const bottom = useContext(SafeAreaInsetsContext)?.bottom ?? 0;
  const { listData, resultsMatchScope, searchQuery, statusFilter } = history;
  const isStale = !!history.staleDataWarning;
  const cardSize = useCardSize('invoices', 'line');
  const [isPulled, whilePulled] = useBusy();
  const handlers = useRowHandlers(workspace);
  const jobIds = useMemo(() => listData.flatMap((row) => (row._invoiceId ? [] : row.id)), [listData]);
  const hasTimes = useRecordedJobTimes(jobIds);

  if (!cardSize.ready || (history.loading && !listData.length)) return <Loading />;
  const rows = resultsMatchScope ? listData : rowsMatching(listData, searchQuery, statusFilter);
  return (
    <FlatList
      data={rows}
      keyExtractor={(row) => row.id}
      renderItem={({ item }) => (
        <InvoiceRow
          row={item}
          size={cardSize.size}
          hasTimes={!item._invoiceId && hasTimes(item)}
          handlers={handlers}
        />
      )}
      ListHeaderComponent={
        <InvoiceListHeader workspace={workspace} cardSize={cardSize} hasRows={rows.length > 0} />
      }
      ListEmptyComponent={
        isStale && !resultsMatchScope ? (
          <LoadFailed message={t('phaseB1.searchRefreshFailed')} onRetry={workspace.reload} />
        ) : (
          <EmptyState text={t(invoiceEmptyStateKey(resultsMatchScope, searchQuery, statusFilter))} />
        )
      }
      ListFooterComponent={<ListEnd {...history} />}
      // After a failure, only the button loads more, so that a phone without signal doesn't try at every scroll.
      onEndReached={() => void (isStale || history.pageLoadFailed || history.loadMore())}
      onEndReachedThreshold={0.3}
      refreshControl={
        <PullToReload refreshing={isPulled} onRefresh={() => whilePulled(workspace.refreshAll)} />
      }
      keyboardShouldPersistTaps="handled"
      keyboardDismissMode={DISMISS_MODE}
      initialNumToRender={15}
      maxToRenderPerBatch={10}
      windowSize={5}
      removeClippedSubviews
      contentContainerStyle={[styles.list, { paddingBottom: bottom + ADD_BUTTON_ROOM }]}
    />
  );
}

function ListEnd({ loadingMore, hasMore, loadMore }: JobHistoryData) {
  if (loadingMore) return <ActivityIndicator aria-label={t('common.loading')} style={styles.spinner} />;
  return hasMore ? <Button variant="quiet" label={t('invoices.loadMore')} onPress={loadMore} /> : null;
}

const styles = StyleSheet.create({
  search: { paddingTop: Spacing.xs },
  list: { flexGrow: 1, paddingHorizontal: Spacing.md },
  spinner: { padding: Spacing.md },
});

import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { RetryRow } from '@/app/ui/RetryRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { isOwner } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { currencySymbol, wholeAmount } from '@/core/money';
import { t, type TextKey } from '@/i18n/messages';
import { CardSizeToggle, type useCardSize } from '@/run/cards/cardSize';
import { getFilterOptions } from '@/tax/periods';
import type { ByState, StatusFilter } from '../history/types';
import { InvoiceWorkspaceControls } from '../history/ui/InvoiceWorkspaceControls';
import type { Workspace } from '../useWorkspace';
import { BulkSendStrip } from './BulkSendStrip';

interface Props {
  workspace: Workspace;
  cardSize: ReturnType<typeof useCardSize>;
  /** While the list has no rows, it says itself that it is searching, so the header doesn't. */
  hasRows: boolean;
}

const SUMMARY_KEYS: Record<StatusFilter, TextKey> = {
  all: 'invoices.allItems',
  unpaid: 'invoices.toInvoice',
  invoiced: 'invoices.owed',
  paid: 'invoices.paid',
};

/** The figures and filters above the invoices, and how fresh the rows below are. */
export function InvoiceListHeader({ workspace, cardSize, hasRows }: Props) {
  const { history, seeFinances, openSheet } = workspace;
  const { filterType, statusFilter } = history;
  const texts = useTextStyles();
  const isStale = !!history.staleDataWarning;
  const counts = isStale ? null : history.counts;
  const toInvoice = counts?.toInvoice ?? 0;
  const period = getFilterOptions(history.fyStartMonth).find(({ id }) => id === filterType);

  function reviewInBulk(): void {
    logger.logEvent('bulk_send_strip_tap', { count: toInvoice });
    openSheet({ name: 'bulkReview' });
  }

  return (
    <View style={styles.header}>
      {history.staleDataWarning && (hasRows || history.resultsMatchScope) ? (
        <RetryRow message={history.staleDataWarning} onRetry={workspace.reload} />
      ) : null}
      <InvoiceWorkspaceControls
        selected={statusFilter}
        onSelect={history.setStatusFilter}
        counts={counts}
        amounts={counts && seeFinances ? amountTexts(history.stats) : null}
        sizeControl={<CardSizeToggle size={cardSize.size} onChange={cardSize.setSize} />}
        weeklyAvgLine={seeFinances ? weeklyAverageLine(workspace.income) : null}
        summary={t(SUMMARY_KEYS[statusFilter] ?? 'invoices.paid')}
        periodLabel={period?.label ?? t('invoices.allDates')}
        onPeriod={() => openSheet({ name: 'period' })}
        restricted={!!history.searchQuery.trim() || filterType !== 'all'}
        onClear={history.clearFilters}
      />
      {toInvoice > 1 && isOwner() ? <BulkSendStrip count={toInvoice} onPress={reviewInBulk} /> : null}
      {history.loading ? <ActivityIndicator aria-label={t('common.loading')} /> : null}
      {hasRows && !isStale && !history.resultsMatchScope ? (
        <Text aria-live="polite" style={texts.hint}>
          {t('phaseB1.searching')}
        </Text>
      ) : null}
    </View>
  );
}

function amountTexts({ toInvoice, owed, paid }: ByState): ByState<string> {
  return { toInvoice: wholeAmount(toInvoice), owed: wholeAmount(owed), paid: wholeAmount(paid) };
}

function weeklyAverageLine({ weeklyAverage, yearToDate }: Workspace['income']): string | null {
  if (weeklyAverage === null || yearToDate === null) return null;
  return t('invoices.weeklyAvgLine', {
    symbol: currencySymbol(),
    x: wholeAmount(weeklyAverage, ''),
    y: wholeAmount(yearToDate, ''),
  });
}

const styles = StyleSheet.create({ header: { gap: Spacing.sm, marginBottom: Spacing.sm } });

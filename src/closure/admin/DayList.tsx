/*
 * Turns the loaded day into one flat array of keyed elements, which a single FlatList scrolls and
 * renders as they are. The helpers for overdue invoices and jobs each return a part of that array,
 * possibly empty, and rows joins them once the loaded day matches the chosen date. All figures
 * come from the closure object, and taps go back to its actions. Only the sort order and which
 * panels are open are kept here.
 */
import { type ReactElement, useState } from 'react';
import { FlatList, StyleSheet, Text } from 'react-native';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { EmptyState } from '@/app/ui/EmptyState';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { PullToReload } from '@/platform/pullToReload';
import { useSwipeRegistry } from '@/run/cards/swipeRow';
import { DailyAlerts } from './ui/DailyAlerts';
import { JobRow } from './ui/JobRow';
import { NextRunPanel } from './ui/NextRunPanel';
import { OperatorGroup } from './ui/OperatorGroup';
import { OverdueRow } from './ui/OverdueRow';
import { Summary } from './ui/Summary';
import type { AdminClosure } from './useAdminClosure';

/**
 * The date is passed apart from the closure because the day loaded there may still be an earlier
 * one.
 */
interface Props {
  closure: AdminClosure;
  date: string;
  /** Opens the wizard that tells clients of their visits. */
  onNotify: (date: string | null) => void;
}

/** Shows the day's figures, alerts and jobs, the overdue invoices and the next run. */
export function DayList({ closure, date, onNotify }: Props) {
  const { day, actions, isCovered } = closure;
  const { views, overdueInvoices, nextRun, refreshing } = day;
  const styles = useThemedStyles(makeStyles);
  // One registry is shared by the job rows and the overdue rows, so all swipeable rows of the list
  // are known in one place.
  const registry = useSwipeRegistry();
  // These choices are kept above the rows, so they outlast a reload or a change of date, when a
  // loader takes the place of the rows.
  const [isByPrice, setByPrice] = useState(false);
  const [areAlertsOpen, setAlertsOpen] = useState(false);
  const [isNextRunOpen, setNextRunOpen] = useState(false);
  // Both orders get the same set of actions, so a job can be handled alike in a group or in the
  // list by price.
  const jobActions = {
    registry,
    open: actions.setEditingJob,
    markPaid: actions.handleMarkJobPaid,
    remove: actions.handleDeleteJob,
  };

  function overdue(): ReactElement[] {
    // Returning early also drops the heading, which would otherwise announce 0 invoices.
    if (!overdueInvoices.length) return [];
    return [
      <Text key="overdue" role="heading" style={styles.overdue}>
        {t('dayClosure.outstandingCount', { count: overdueInvoices.length })}
      </Text>,
      ...overdueInvoices.map((invoice) => (
        <OverdueRow
          key={invoice.id}
          invoice={invoice}
          registry={registry}
          onRemind={actions.handleNudge}
          onPaid={actions.handleMarkPaid}
          onVoid={actions.handleVoidInvoice}
        />
      )),
    ];
  }

  function jobs(): ReactElement[] {
    // While a refresh runs, an empty day adds nothing, because jobs may be about to arrive. The
    // message that there are none waits until loading has ended.
    if (!views.completed.length) {
      return refreshing
        ? []
        : [
            <EmptyState
              key="none"
              text={`${t('dayClosure.noCompleted')}\n${t('dayClosure.noCompletedHint')}`}
            />,
          ];
    }
    // The same jobs in one of two shapes: single rows by price, or one group per operator. Groups
    // are keyed by name, so the names must differ within a day.
    return [
      <ChipRow key="order">
        <Chip label={t('dayClosure.byOperator')} selected={!isByPrice} onPress={() => setByPrice(false)} />
        <Chip label={t('dayClosure.byPrice')} selected={isByPrice} onPress={() => setByPrice(true)} />
      </ChipRow>,
      ...(isByPrice
        ? views.byPrice.map((row) => <JobRow key={row.id} isByPrice row={row} actions={jobActions} />)
        : views.groups.map((group) => <OperatorGroup key={group.name} group={group} actions={jobActions} />)),
    ];
  }

  function rows(): ReactElement[] {
    // Until the chosen date is the loaded one, nothing of the day in memory may show. If a load is
    // running, that is a loader. If not, the load has failed, and the row offers a retry instead
    // of, for example, Monday's jobs under Tuesday's date.
    if (day.loadedDate !== date) {
      return [
        refreshing ? (
          <Loading key="loading" />
        ) : (
          <LoadFailed key="failed" message={t('calendar.loadDayFailed')} onRetry={day.loadClosureDay} />
        ),
      ];
    }
    // Empty parts are spread in as empty arrays, so the list's gaps don't double around a missing
    // part. The next run needs clients to show and is left out while the day is covered.
    return [
      <Summary key="summary" views={views} />,
      <DailyAlerts
        key="alerts"
        day={day}
        isOpen={areAlertsOpen}
        onToggle={() => setAlertsOpen(!areAlertsOpen)}
      />,
      ...overdue(),
      ...jobs(),
      ...(nextRun.clients.length && !isCovered
        ? [
            <NextRunPanel
              key="next"
              clients={nextRun.clients}
              isOpen={isNextRunOpen}
              onToggle={() => setNextRunOpen(!isNextRunOpen)}
              onNotify={() => onNotify(nextRun.date)}
            />,
          ]
        : []),
    ];
  }

  // Each item is already an element with a key, which the extractor reuses. An element added to
  // rows without one would break the non-null assertion.
  return (
    <FlatList
      data={rows()}
      keyExtractor={({ key }) => key!}
      renderItem={({ item }) => item}
      refreshControl={<PullToReload refreshing={refreshing} onRefresh={day.loadClosureDay} />}
      contentContainerStyle={styles.list}
    />
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    list: { flexGrow: 1, gap: 12, padding: Spacing.md },
    overdue: { ...textStyles(colors).label, color: colors.danger },
  });

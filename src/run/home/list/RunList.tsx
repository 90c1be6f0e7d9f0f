import { useIsFocused } from '@react-navigation/native';
import { StyleSheet, View } from 'react-native';
import { routeStopsOf } from '../cards/routeStops';
import { HomeCrewView } from '../crew/HomeCrewView';
import { owedInvoiceRoute } from '@/invoicing/invoiceRoutes';
import { RouteBulkBar } from '../ui/RouteBulkBar';
import { JobList } from './JobList';
import { OffscreenCard } from './OffscreenCard';
import type { RunListProps } from './props';

/** The home screen below its title: jobs in three tabs, or the day by person. */
export function RunList(props: RunListProps) {
  const isByCrew = props.view === 'crew' && props.scope.data.crewIds.size > 0;
  return (
    <View style={styles.area}>
      <OffscreenCard request={props.optionsRequest} cards={props.cards} />
      <View style={styles.area}>
        {isByCrew ? <ByCrew {...props} /> : <JobList {...props} />}
        {props.children}
      </View>
      {!isByCrew && props.tab === 'pending' ? <RouteStopsBar {...props} /> : null}
    </View>
  );
}

function ByCrew({ scope: { data, day, navigation }, header, onPick, onView, onAssign }: RunListProps) {
  const isFocused = useIsFocused();

  function showRunOf(id: string | null, name: string): void {
    onPick(id, name);
    onView('run');
  }
  return (
    <HomeCrewView
      header={header}
      date={day}
      jobs={data.rawJobs}
      names={data.operatorMap}
      owedCount={data.owedCount}
      owedTotal={data.owedTotal}
      loading={data.loading}
      active={isFocused}
      onRefresh={data.fetchRemoteData}
      onSelect={showRunOf}
      onInvoices={() => navigation.navigate('JobHistory', owedInvoiceRoute())}
      onAssign={onAssign}
    />
  );
}

function RouteStopsBar({ scope, onMarkAllStopsDone, onUndoAllStops, onMoveStops }: RunListProps) {
  const { all, pending, completed } = routeStopsOf(scope);
  return (
    <RouteBulkBar
      pendingCount={pending.length}
      completedCount={completed.length}
      totalCount={all.length}
      onMarkAllDone={onMarkAllStopsDone}
      onUndoAll={onUndoAllStops}
      onMove={onMoveStops && (() => onMoveStops(pending.map(({ id }) => id)))}
    />
  );
}

const styles = StyleSheet.create({ area: { flex: 1, overflow: 'hidden' } });

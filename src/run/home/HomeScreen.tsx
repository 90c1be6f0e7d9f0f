import { StyleSheet, View } from 'react-native';
import { AppHeader } from '@/app/header/AppHeader';
import type { ScreenProps } from '@/app/navigation/routes';
import { InlineError } from '@/app/ui/InlineError';
import { type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { canAssign } from './crew/assigning';
import { RunList } from './list/RunList';
import { AboveTheRun } from './screen/AboveTheRun';
import { useHome } from './screen/useHome';
import { HomeSheets } from './sheets/HomeSheets';
import { AddButton } from '@/app/ui/AddButton';
import { AlertsFlash } from './ui/AlertsFlash';
import { HomeToastLayer } from './ui/HomeToastLayer';

/** One day's run, for the owner and the office. */
export function HomeScreen(props: ScreenProps<'Home'>) {
  const home = useHome(props);
  const { scope, choices, openings, undo } = home;
  const styles = useThemedStyles(makeStyles);

  return (
    <View style={styles.screen}>
      <AppHeader title="Tavrel" />
      {/* These notices answer a tap on a card, which may be far down the list. So they don't scroll away. */}
      <InlineError variant="banner" message={home.notice} />
      <InlineError variant="banner" message={home.timers.timeTipNotice} />
      {/* Shown all at once, or cards would move under the user's finger as more is read. */}
      {scope.data.isReady ? (
        <RunList
          scope={scope}
          header={<AboveTheRun home={home} />}
          view={choices.view}
          onView={choices.setView}
          tab={choices.tab}
          onTab={choices.setTab}
          onPick={choices.pickPerson}
          displayRun={home.order.displayRun}
          counts={home.counts}
          cards={home.cards}
          deleting={home.deleting}
          optionsRequest={home.list.optionsRequest}
          activeClientCount={home.clients.activeClientCount}
          isGuideActive={home.guide.active}
          onAddClient={openings.openAddClient}
          onAssign={canAssign(scope) ? (id, name) => scope.modals.openAssignFlow({ id, name }) : undefined}
          onUndoVisit={undo.undoVisit}
          onMoveStops={(ids) => scope.modals.openMoveFlow('selection', ids)}
          onUndoAllStops={undo.undoAllRouteStops}
          onMarkAllStopsDone={home.completion.markAllRouteStopsDone}
          onReviewInvoices={() => scope.modals.setBulkReviewVisible(true)}
        >
          <AlertsFlash />
          {scope.data.isAuthed ? <AddButton onPress={() => openings.openBooking()} /> : null}
        </RunList>
      ) : null}
      <HomeSheets home={home} />
      <HomeToastLayer toasts={scope.toasts} />
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({ screen: { flex: 1, backgroundColor: colors.bgCanvas } });

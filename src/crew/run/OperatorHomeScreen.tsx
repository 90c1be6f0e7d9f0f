import { useMemo, useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { AppHeader } from '@/app/header/AppHeader';
import type { ScreenProps } from '@/app/navigation/routes';
import { renderFieldScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { KeyboardSafeView } from '@/app/ui/KeyboardSafeView';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { TapGuard } from '@/app/ui/TapGuard';
import { type ThemePalette, Spacing, useThemedStyles } from '@/app/ui/theme';
import { useSameValue } from '@/app/ui/useSameValue';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { isOperator } from '@/core/identity';
import { LegacyVersionBanner } from '@/help/updates/LegacyVersionBanner';
import { t } from '@/i18n/messages';
import { FirstLoginRoleCard } from '@/app/firstRun/FirstLoginRoleCard';
import { PullToReload } from '@/platform/pullToReload';
import { JobCard } from '@/run/cards/jobCard/JobCard';
import type { JobCardProps } from '@/run/cards/jobCard/types';
import { useTapPause } from '@/run/home/list/useTapPause';
import { TimezoneBanner } from '@/run/home/ui/TimezoneBanner';
import { resolveClockTz } from '@/timer/sync/clockDay';
import { useTimerAutomation } from '@/timer/useTimerAutomation';
import { CrewActionSheets } from '../actions/CrewActionSheets';
import { RunTools } from '../actions/RunTools';
import { StartTip } from '../actions/StartTip';
import { type CrewActions, useCrewActions } from '../actions/useCrewActions';
import { ClockPinModal } from '../clockPin/ClockPinModal';
import { useShiftClock } from './clock/useShiftClock';
import { type CrewJobRow, listedJobs } from './crewJob';
import { ClockBanner } from './ui/ClockBanner';
import { DayBar } from './ui/DayBar';
import { NoJobs } from './ui/NoJobs';
import { RunProgress } from './ui/RunProgress';
import { useCrewRun } from './useCrewRun';

/** Shows members their own jobs of a day, and lets them clock in and out. */
export function OperatorHomeScreen(props: ScreenProps<'OperatorHome'>) {
  const { navigation } = props;
  const { store, state, clock, today, isToday, shown, fetchData } = useCrewRun(props);
  const { requestClockIn, requestClockOut, pin } = useShiftClock(store, clock, today);
  const styles = useThemedStyles(makeStyles);
  const zone = resolveClockTz(state.zone);

  const getToday = useStableCallback(() => today);
  const actions = useCrewActions(
    useMemo(
      () => ({ store, reload: fetchData, getToday, requestClockIn }),
      [store, fetchData, getToday, requestClockIn],
    ),
  );
  const { jobTimes, minuteTick } = useTimerAutomation({
    jobs: state.jobs,
    jobIds: useSameValue(state.jobs.map(({ id }) => id)),
    tzid: zone,
    applyTimerStep: actions.writeTimerStep,
    publishTimerSteps: actions.applyStepsLocally,
    reload: fetchData,
  });

  // On iPhones, the spinner pushes the list down. Background loads don't show it, or cards would move under the thumb.
  const isFirstLoad = state.isLoading && !state.jobs.length;
  const [isPulled, setIsPulled] = useState(false);
  async function pull(): Promise<void> {
    setIsPulled(true);
    await fetchData();
    setIsPulled(false);
  }

  const listed = listedJobs(state.jobs);
  const isSettling = useTapPause(
    shown.day,
    listed.map(({ id, status }) => `${id} ${status}`),
  );
  const shared = {
    isOffline: state.isOffline,
    navigation,
    tzid: zone,
    nowTick: Math.max(minuteTick, jobTimes.now),
  };
  return (
    <View style={styles.screen}>
      <AppHeader title={t('crew.myRun')} />
      {/* Above the list, to stay in sight: the Start button that brings up this tip may be far down. */}
      <StartTip actions={actions} />
      <KeyboardSafeView>
        <FlatList
          renderScrollComponent={renderFieldScrollView}
          data={listed}
          keyExtractor={({ id }) => id}
          renderItem={({ item }) => (
            <CrewCard
              {...shared}
              job={item}
              actions={actions}
              isSettling={isSettling}
              automaticVisits={jobTimes.byJob.get(item.id)}
              acceptedTimerBreaks={jobTimes.byJobTimer.get(item.id)}
            />
          )}
          ListHeaderComponent={
            <>
              <DayBar
                day={shown.day}
                isToday={isToday}
                onStep={shown.step}
                onToday={isToday ? fetchData : shown.toToday}
              />
              <TimezoneBanner />
              <LegacyVersionBanner />
              {isToday && state.isDayKnown ? (
                <ClockBanner
                  entry={state.entry}
                  onClockIn={requestClockIn}
                  onClockOut={requestClockOut}
                  onViewHours={() => navigation.navigate('MyHours', { date: today })}
                />
              ) : null}
              {isOperator() ? <FirstLoginRoleCard role="crew" /> : null}
              <RunProgress
                jobs={state.jobs}
                othersDone={isToday && state.hasTeam ? state.othersDoneCount : null}
              />
              <RunTools actions={actions} />
            </>
          }
          ListEmptyComponent={
            // "No jobs" could send the member home although there is work.
            state.isOffline && !state.isLoading ? (
              <LoadFailed message={t('calendar.loadDayFailed')} onRetry={fetchData} />
            ) : (
              <NoJobs isLoading={state.isLoading} />
            )
          }
          keyboardShouldPersistTaps="handled"
          refreshControl={<PullToReload refreshing={isPulled || isFirstLoad} onRefresh={pull} />}
          contentContainerStyle={styles.list}
        />
      </KeyboardSafeView>
      <CrewActionSheets actions={actions} />
      <ClockPinModal {...pin} />
    </View>
  );
}

type CardProps = Omit<JobCardProps, 'item'> & {
  job: CrewJobRow;
  actions: CrewActions;
  isSettling: boolean;
};

function CrewCard({ job: read, actions, isSettling, ...card }: CardProps) {
  // Each load creates new objects, but the card of an unchanged job needn't be rendered again.
  const job = useSameValue(read);
  return (
    <View style={cardStyle}>
      <JobCard {...card} {...actions.callbacksOf(job)} item={job} variant="crew" />
      {isSettling ? <TapGuard /> : null}
    </View>
  );
}

const cardStyle = { paddingHorizontal: Spacing.md };

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    screen: { flex: 1, backgroundColor: colors.bgCanvas },
    // Lets the last card scroll clear of the thumb and the keyboard.
    list: { paddingBottom: 300 },
  });

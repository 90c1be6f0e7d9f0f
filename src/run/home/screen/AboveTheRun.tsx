import { useIsFocused } from '@react-navigation/native';
import { useMemo } from 'react';
import { getBusinessDateOffset } from '@/core/businessDay';
import { getCachedCountry, isOwnerOrOffice, isOffice, isOwner } from '@/core/identity';
import { LegacyVersionBanner } from '@/help/updates/LegacyVersionBanner';
import { FirstLoginRoleCard } from '@/app/firstRun/FirstLoginRoleCard';
import { MapCalendarToggle } from '@/run/calendar/MapCalendarToggle';
import { nowIn } from '@/core/clock';
import { canAssign, filteredWorker } from '../crew/assigning';
import { FirstJobGuide } from '../guide/FirstJobGuide';
import { HOME_NEW_LAYOUT, MAP_DEBUG_DISABLED } from '../layout';
import { CrewProgressBar } from '../list/CrewProgressBar';
import { PersonChips } from '../list/PersonChips';
import { ViewSwitch } from '../list/ViewSwitch';
import { MoneySummary } from '../money/MoneySummary';
import { RunHeader } from '../order/RunHeader';
import { TimezoneBanner } from '../ui/TimezoneBanner';
import { runMapMarkers } from './mapMarkers';
import type { Home } from './useHome';

/** What stands above the day's jobs, and scrolls away with them. */
export function AboveTheRun({ home }: { home: Home }) {
  const { scope, viewed, choices, panel, order, counts } = home;
  const { data, day, tzid, filter } = scope;
  const isFocused = useIsFocused();
  const map = useMemo(
    () => runMapMarkers(order.dayRunJobs, counts.completedTodayJobs),
    [order.dayRunJobs, counts.completedTodayJobs],
  );
  const centre = order.homeCoords ?? map.markers[0];
  const weather = centre && { lat: centre.lat, lng: centre.lng, tz: tzid, country: getCachedCountry() };

  function goToToday(): void {
    viewed.happen({ type: 'toToday' });
    if (scope.isToday) void data.fetchRemoteData(); // another day loads by itself
  }

  return (
    <>
      <MoneySummary scope={scope} counts={counts} sync={home.sync} />
      <MapCalendarToggle
        {...map}
        mode={panel.mode}
        expanded={panel.expanded}
        onToggle={panel.open}
        onExpandToggle={panel.toggle}
        enableWeek={HOME_NEW_LAYOUT}
        legacyLayout={!HOME_NEW_LAYOUT}
        active={isFocused}
        weather={weather}
        homeCoords={order.homeCoords}
        crewOverview={filter === undefined && order.runGroupCount > 1}
        crewFilter={filter}
        debugDisabled={MAP_DEBUG_DISABLED}
        selectedDate={day}
        onDateSelect={viewed.choose}
        refreshKey={data.rawJobs}
      />
      <CrewProgressBar scope={scope} view={choices.view} onPick={choices.pickPerson} />
      <RunHeader
        date={day}
        isToday={scope.isToday}
        weather={weather && { ...weather, onRainyDay: () => scope.modals.openMoveFlow('rain') }}
        onChangeDate={(step) => viewed.choose(getBusinessDateOffset(day, step === 'next' ? 1 : -1))}
        onDatePress={panel.toggleCalendar}
        onNotifyClients={() => scope.modals.openNotify()}
        onMoveDay={counts.pendingJobs.length ? () => scope.modals.openMoveFlow('moveDay') : undefined}
        onGoToToday={goToToday}
        onReorder={order.reorderJobs.length > 1 ? order.openReorder : undefined}
        onChangeFrequency={isOwnerOrOffice() ? () => scope.modals.setChangeFrequencyVisible(true) : undefined}
        onAssignJobs={
          canAssign(scope)
            ? () => scope.modals.openAssignFlow(filteredWorker(scope, choices.person.name))
            : undefined
        }
        onAddWorker={data.crewIds.size ? () => scope.modals.setAddWorkerVisible(true) : undefined}
        onOptimize={order.optimiseFromHeader}
        isOptimising={order.isOptimising}
        onReanchor={() => data.setAnchorTime(nowIn(tzid).toPlainTime().toString({ smallestUnit: 'minute' }))}
      />
      <TimezoneBanner onChanged={isOwner() ? data.fetchRemoteData : undefined} />
      <LegacyVersionBanner />
      {isOffice() ? <FirstLoginRoleCard role="office" /> : null}
      <ViewSwitch scope={scope} view={choices.view} onChange={choices.setView} />
      <FirstJobGuide guide={home.guide} />
      <PersonChips scope={scope} view={choices.view} onPick={choices.pickPerson} />
    </>
  );
}

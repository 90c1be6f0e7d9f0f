/*
 * Shows a business's mileage log and connects its day view, search, list of trips to check and
 * sheets. `useMileageLog` supplies the context, the loaded week and any failure; the outer
 * component waits for the context and then hands over to the log itself. One mode picks the body
 * of the screen, and one sheet at most is open above it. Edits run in a circle: a sheet or a swipe
 * writes, the week is loaded again, and the new week renews the list of trips to check and the
 * cards. The `changes` counter does the same for the yearly sum.
 */
import { type RouteProp, useRoute } from '@react-navigation/native';
import { useMemo, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { AppHeader } from '@/app/header/AppHeader';
import { MILEAGE_ENABLED } from '@/app/menu/switches';
import type { Routes } from '@/app/navigation/routes';
import { ActionSheet } from '@/app/ui/ActionSheet';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { useTextStyles } from '@/app/ui/textStyles';
import { useTheme } from '@/app/ui/theme';
import { useCurrentDay } from '@/app/ui/useCurrentDay';
import { useLoad } from '@/app/ui/useLoad';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { useBusy } from '@/app/ui/useOneAtATime';
import { toastError, toastSuccess } from '@/core/dialogs';
import { useOfficePermissions } from '@/core/permissions';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { useSwipeRegistry } from '@/run/cards/swipeRow';
import { isMileageCountry } from '@/utils/mileage/country';
import { shiftDay } from '@/utils/mileage/dates';
import { canManageMileage } from '@/utils/mileage/member';
import type { MileageContext, MileageTrip } from '@/utils/mileage/records';
import { businessLogRule, businessToday, type InLog } from '@/utils/mileage/totals';
import { loadNeedsYou, loadTripMarks } from '@/utils/mileage/tripData';
import { dayMarks } from '@/utils/mileage/tripLists';
import { approveTrip } from '@/utils/mileage/tripWrites';
import { ownershipMap } from '@/utils/mileage/vehicleData';
import { DayTrips } from './day/DayTrips';
import { HomeOfficeSheet } from './day/HomeOfficeQuestion';
import { useYearSoFar } from './day/useYearSoFar';
import { FoundTrips } from './FoundTrips';
import { MileageDayBar } from './MileageDayBar';
import { MileageDayCalendar } from './MileageDayCalendar';
import { MileageReportSheet } from './MileageReportSheet';
import type { TripCardProps } from './TripList';
import { TripSheet } from './TripSheet';
import { TripsToCheck } from './TripsToCheck';
import { useMemberNames } from './useMemberNames';
import { useMileageLog } from './useMileageLog';
import { useRecorderStatus } from './useRecorderStatus';
import { useTripSearch } from './useTripSearch';
import { VehiclesSheet } from './VehiclesSheet';

/** The business's drives, day by day. Crew see their own. */
export const MileageScreen = () => (MILEAGE_ENABLED ? <Screen /> : null);

/**
 * A context wins over a failure: once the log has been read, a later failed load leaves it on
 * screen, and the full-page error appears only when there is nothing to show. With neither, it is
 * still loading. If the country has no mileage support, just the header remains.
 */
function Screen() {
  useLanguage();
  const { bgCanvas } = useTheme();
  const { params } = useRoute<RouteProp<Routes, 'Mileage'>>();
  const log = useMileageLog(params);
  const { ctx, failure, load } = log;
  return (
    <View style={[styles.screen, { backgroundColor: bgCanvas }]}>
      <AppHeader showBack title={t('mileage.title')} />
      {ctx && isMileageCountry(ctx.country) ? <MileageLog log={log} ctx={ctx} /> : null}
      {ctx || !failure ? null : (
        <LoadFailed message={t(failure)} onRetry={() => void load({ fresh: true })} />
      )}
      {ctx || failure ? null : <Loading />}
    </View>
  );
}

interface LogProps {
  log: ReturnType<typeof useMileageLog>;
  /**
   * The same context as in `log`, passed separately because the caller has already ruled out null.
   */
  ctx: MileageContext;
}

type SheetName = 'menu' | 'calendar' | 'trip' | 'vehicles' | 'report' | 'startPlace';

/**
 * Keeps the state of the open log. The day itself lives in `log`, since links change it too.
 */
function MileageLog({ log, ctx }: LogProps) {
  const texts = useTextStyles();
  const { week, failure, load } = log;
  // Today is the business's calendar day, not the phone's, which can differ when the phone is in
  // another time zone.
  const today = useCurrentDay(() => businessToday(ctx.tz));
  // Without a picked day the log follows today, so it moves on when the day changes.
  const day = log.day ?? today;
  const isManager = canManageMileage(ctx);

  const [mode, setMode] = useState<'day' | 'search' | 'toCheck'>('day');
  // A single name instead of one flag per sheet: opening a sheet closes the one before, so the
  // menu gives way to the vehicles or the report.
  const [openSheet, setOpenSheet] = useState<SheetName | null>(null);
  const closeSheet = () => setOpenSheet(null);
  /** Null for a new trip. Stays set while the sheet closes. */
  const [editedTrip, setEditedTrip] = useState<MileageTrip | null>(null);
  const [showsTotals, setShowsTotals] = useState(false);
  /** Grows when the user changes the log */
  const [changes, setChanges] = useState(0);
  const [isSavingPlace, whileSavingPlace] = useBusy();

  const recorder = useRecorderStatus(ctx);
  const { seeFinances } = useOfficePermissions();
  // The sum is wanted only while a manager has the totals unfolded. A new value of `changes` tells
  // the hook that the old sum no longer holds.
  const year = useYearSoFar(today, isManager && showsTotals, changes);
  const search = useTripSearch(ctx, mode === 'search');
  // Depends on the `week` object, which is how the list follows a change: `reloadAfterChange`
  // never asks for it directly, but the week it loads sets this off. Before the first week there
  // is nothing to fetch, and crew get null as well.
  const toCheck = useLoad(async () => (week ? fetchTripsToCheck(week.ctx) : null), [week]);
  const found = search.state.kind === 'done' ? search.state.rows : undefined;
  // The cards of all three modes share one map of names, so the drivers from the week, the list to
  // check and the search results are all looked up here.
  const names = useMemberNames(ctx, week?.rows, toCheck.latest?.rows, found);
  const swipes = useSwipeRegistry();

  // Null opens an empty form. The trip is set together with the sheet, so the form never opens
  // with the trip that was edited before.
  function openTrip(trip: MileageTrip | null): void {
    setEditedTrip(trip);
    setOpenSheet('trip');
  }

  // For changes to trips. The days need no rebuilding, and the quiet load leaves the present trips
  // in view. The search is refreshed last, as its results are held apart from the week and would
  // otherwise keep the old version of the trip.
  async function reloadAfterChange(): Promise<void> {
    setChanges((count) => count + 1);
    await load({ rebuild: false, quiet: true });
    await search.refresh();
  }

  // Has to stay the same function between renders, because `card` depends on it. The row is closed
  // before the request, so it does not hang open while the answer is on its way.
  const approve = useStableCallback(async (trip: MileageTrip): Promise<void> => {
    swipes.close(trip.id);
    try {
      await approveTrip(ctx, trip);
      toastSuccess(t('mileage.approved'));
    } catch {
      toastError(t('mileage.saveFailed'));
    }
    // After a failure too: the trip may be gone, or only the answer was lost.
    await reloadAfterChange();
  });

  // The same object while the user types a search, so that no card is rendered again.
  const card = useMemo(
    (): TripCardProps => ({
      ctx,
      manage: canManageMileage(ctx),
      inLog: logRuleOf(ctx),
      asOf: today,
      names,
      phoneStops: week?.stops ?? [],
      swipes,
      onOpen: openTrip,
      // `openTrip` is missing from the dependencies without harm: it only calls state setters,
      // which React keeps the same, so an older copy does the same work.
      onApprove: (trip) => void approve(trip),
    }),
    [ctx, today, names, week?.stops, swipes, approve],
  );

  // Used by the day bar, the calendar and the report alike. Picking a day leaves the search or the
  // list to check, or the new day would be loaded behind them.
  function goToDay(picked: string): void {
    closeSheet();
    setMode('day');
    log.goToDay(picked);
  }

  // If saving fails, everything stays as it is: the sheet remains open to show the failure and
  // take another try, and the yearly sum is not asked for again.
  const answerPlace = (isBusinessPlace: boolean) =>
    void whileSavingPlace(async () => {
      const isSaved = await log.saveStartPlace(isBusinessPlace);
      if (!isSaved) return;
      setChanges((count) => count + 1);
      // The user may have opened another sheet meanwhile, which stays open.
      setOpenSheet((open) => (open === 'startPlace' ? null : open));
    });

  // The order matters: someone without the right to finances gets the first entry alone, so the
  // report must not move to the front.
  const menu = [
    {
      label: t('mileage.vehicles'),
      icon: 'car-outline',
      onPress: () => setOpenSheet('vehicles'),
    },
    {
      label: t('mileage.report'),
      icon: 'document-text-outline',
      onPress: () => setOpenSheet('report'),
    },
  ] as const;

  return (
    <>
      <MileageDayBar
        day={day}
        today={today}
        country={ctx.country}
        canAdd={isManager}
        hasMenu={isManager}
        needsCount={toCheck.latest?.rows.length}
        needsCapped={toCheck.latest?.capped}
        searching={mode === 'search'}
        searchText={search.text}
        onSearchText={search.setText}
        onShiftDay={(days) => goToDay(shiftDay(day, days))}
        onOpenCalendar={() => setOpenSheet('calendar')}
        onSearch={(isOn) => setMode(isOn ? 'search' : 'day')}
        onAdd={() => openTrip(null)}
        onMenu={() => setOpenSheet('menu')}
        onNeeds={() => setMode('toCheck')}
      />
      {mode === 'search' ? <FoundTrips card={card} search={search.state} /> : null}
      {mode === 'toCheck' ? (
        <TripsToCheck
          card={card}
          found={toCheck.latest ?? null}
          hasFailed={!!toCheck.failure}
          onRetry={() => void toCheck.reload()}
          day={day}
          onBack={() => setMode('day')}
        />
      ) : null}
      {mode === 'day' ? (
        <DayTrips
          log={log}
          ctx={ctx}
          card={card}
          day={day}
          recorder={recorder}
          year={year}
          showsTotals={showsTotals}
          onToggleTotals={() => setShowsTotals(!showsTotals)}
          isSavingPlace={isSavingPlace}
          onAnswerPlace={answerPlace}
          onChangePlace={() => setOpenSheet('startPlace')}
        />
      ) : null}

      <TripSheet
        visible={openSheet === 'trip'}
        ctx={ctx}
        trip={editedTrip}
        initialDate={day}
        onClose={(mayHaveChanged) => {
          closeSheet();
          // Closing without a saved change can still follow a request whose answer was lost. If 20
          // km were stored that way, skipping the reload would leave the old distance on the card.
          if (mayHaveChanged) void reloadAfterChange();
        }}
        onSaved={() => {
          closeSheet();
          void reloadAfterChange();
        }}
      />
      <VehiclesSheet
        visible={openSheet === 'vehicles'}
        ctx={ctx}
        onClose={closeSheet}
        onChanged={() => {
          setChanges((count) => count + 1); // the vehicle's ownership decides whether its trips count
          // Ownership reaches the log rule through `ctx.allVehicles`, so the context has to be
          // read afresh. The trips themselves are not rebuilt, as only their counting changes.
          void load({ rebuild: false, fresh: true });
        }}
      />
      <MileageReportSheet
        visible={openSheet === 'report'}
        ctx={ctx}
        onClose={closeSheet}
        onOpenDay={goToDay}
      />
      <MileageDayCalendar
        visible={openSheet === 'calendar'}
        day={day}
        today={today}
        loadMarks={async (start, end) =>
          dayMarks(await loadTripMarks(ctx, start, end), card.inLog, today, isManager)
        }
        refreshKey={log.weekLoads}
        showAttention={isManager}
        onPick={goToDay}
        onClose={closeSheet}
      />
      <HomeOfficeSheet
        visible={openSheet === 'startPlace'}
        ctx={ctx}
        isSaving={isSavingPlace}
        failure={failure && t(failure)}
        onAnswer={answerPlace}
        onClose={closeSheet}
      />
      <ActionSheet
        visible={openSheet === 'menu'}
        title={t('mileage.title')}
        items={seeFinances ? [...menu] : menu.slice(0, 1)}
        footer={<Text style={texts.hint}>{t('mileage.notAdvice')}</Text>}
        onClose={closeSheet}
      />
      {recorder.sheet}
    </>
  );
}

/**
 * Crew can't approve anything, so they get null instead of an empty list, and the day bar has no
 * count to show.
 */
const fetchTripsToCheck = async (ctx: MileageContext) =>
  canManageMileage(ctx) ? loadNeedsYou(ctx, businessToday(ctx.tz)) : null;

/** Crew only get their own trips, which all belong to their log. */
const logRuleOf = (ctx: MileageContext): InLog =>
  canManageMileage(ctx) ? businessLogRule(ctx.businessId, ownershipMap(ctx.allVehicles)) : () => true;

const styles = StyleSheet.create({ screen: { flex: 1 } });

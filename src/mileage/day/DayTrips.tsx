/*
 * Shows the trips of one day with notices and totals above them. `log` holds the rows of one week,
 * from which the day's trips are filtered, and the totals card gets both the day and the week.
 * Loading, failure and an incomplete log each have their own line in the header, while trips
 * already loaded stay visible below. Managers also get the home office question and a closing
 * note.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Loading } from '@/app/ui/Loading';
import { RetryRow } from '@/app/ui/RetryRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { weekRange } from '@/utils/mileage/dates';
import { canManageMileage } from '@/utils/mileage/member';
import type { MileageContext } from '@/utils/mileage/records';
import { orderDay } from '@/utils/mileage/tripLists';
import { type TripCardProps, TripList } from '../TripList';
import type { useMileageLog } from '../useMileageLog';
import type { useRecorderStatus } from '../useRecorderStatus';
import { RecorderNotice } from './RecorderNotice';
import { HomeOfficeQuestion } from './HomeOfficeQuestion';
import { TotalsCard } from './TotalsCard';
import type { useYearSoFar } from './useYearSoFar';

interface Props {
  /**
   * The caller runs the hooks and passes their results down. Taking the types from the hooks keeps
   * these props in step with them.
   */
  log: ReturnType<typeof useMileageLog>;
  ctx: MileageContext;
  card: TripCardProps;
  day: string;
  recorder: ReturnType<typeof useRecorderStatus>;
  year: ReturnType<typeof useYearSoFar>;
  showsTotals: boolean;
  onToggleTotals: () => void;
  isSavingPlace: boolean;
  onAnswerPlace: (isBusinessPlace: boolean) => void;
  onChangePlace: () => void;
}

/** One day's trips, below the notices and totals */
export function DayTrips({ log, ctx, card, day, recorder, ...props }: Props) {
  const texts = useTextStyles();
  const isManager = canManageMileage(ctx);
  // A failure hides the row for an incomplete log, so no more than one retry row shows. Only the
  // retry after a failure asks for a fresh load.
  const { isLoading, failure, isIncomplete, load } = log;
  // After a move to another week, the log can still hold the previous one. Comparing the start
  // dates keeps those rows out. Null means that the week isn't known yet, which the totals card
  // can tell apart from a week without trips.
  const week = log.week?.start === weekRange(day).start ? log.week.rows : null;
  // Dates are compared as text, so `day` must have the same format as `trip_date`. An unknown week
  // gives an empty list, and the header says that there are no trips only once loading has ended
  // without a failure.
  const trips = orderDay((week ?? []).filter(({ trip_date }) => trip_date === day));

  return (
    <TripList
      card={card}
      days={[{ data: trips }]}
      header={
        <View style={styles.header}>
          <RecorderNotice {...recorder} />
          {isManager ? (
            <HomeOfficeQuestion
              ctx={ctx}
              isSaving={props.isSavingPlace}
              onAnswer={props.onAnswerPlace}
              onChange={props.onChangePlace}
            />
          ) : null}
          <TotalsCard
            ctx={ctx}
            dayTrips={trips}
            weekTrips={week}
            inLog={card.inLog}
            today={card.asOf}
            year={props.year}
            isOpen={props.showsTotals}
            onToggle={props.onToggleTotals}
          />
          {isLoading ? <Loading /> : null}
          {failure ? <RetryRow message={t(failure)} onRetry={() => void load({ fresh: true })} /> : null}
          {isIncomplete && !failure ? (
            <RetryRow
              message={t('mileage.rebuildFailed')}
              action={t('mileage.refresh')}
              onRetry={() => void load()}
            />
          ) : null}
          {isLoading || failure || trips.length ? null : (
            <Text style={texts.quiet}>{t(isManager ? 'mileage.noTripsDay' : 'mileage.crewNoTripsDay')}</Text>
          )}
        </View>
      }
      footer={isManager ? <Text style={texts.hint}>{t('mileage.notAdvice')}</Text> : undefined}
    />
  );
}

const styles = StyleSheet.create({ header: { gap: Spacing.sm } });

import { useEffect, useEffectEvent, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import type { ScreenProps } from '@/app/navigation/routes';
import { useReloadOnReturn } from '@/app/useScreenLoad';
import { Button } from '@/app/ui/Button';
import { FooterBar } from '@/app/ui/FooterBar';
import { InlineError } from '@/app/ui/InlineError';
import { Loading } from '@/app/ui/Loading';
import { ModalHeader } from '@/app/ui/ModalHeader';
import { PageSheet } from '@/app/ui/PageSheet';
import { Spacing } from '@/app/ui/theme';
import { getBusinessToday } from '@/core/businessDay';
import { useOfficePermissions } from '@/core/permissions';
import { capitalized } from '@/i18n/capitalized';
import { weekdayAndDate } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import { owedInvoiceRoute } from '@/invoicing/invoiceRoutes';
import type { HomeJob } from '@/run/home/types';
import { useDayClosureActions } from '../actions/useDayClosureActions';
import { useDayClosureData } from '../day/useDayClosureData';
import { EndOfDayCrewSummary } from './EndOfDayCrewSummary';
import { NextRun } from './NextRun';
import { PendingVisits } from './PendingVisits';
import { ScoreCard } from './ScoreCard';
import { DayClosureInSheet } from './DayClosureInSheet';
import { ToSortOut } from './ToSortOut';

interface Props {
  visible: boolean;
  /** Also called before each step that leaves the sheet */
  onClose: () => void;
  /** The figures of the day, as the home screen has them */
  todayData: { earned: number; completedCount: number; totalCount: number };
  navigation: Pick<ScreenProps<'Home'>['navigation'], 'navigate'>;
  /** Lets the user tell clients about their visits on `date`. */
  onOpenNotify: (date: string) => void;
  /** The day being closed; without it, the business's today */
  viewingDate?: string;
  /** Visits of past days that nobody has marked done */
  pastPendingJobs: readonly HomeJob[];
  onRefresh: () => unknown;
  tzid?: string | null;
  onOpenBulkReview?: () => void;
  onShowSkipped?: () => void;
  /** The home screen's jobs, and the members' names by user id, for the crew's part */
  crewJobs?: readonly HomeJob[];
  crewNames?: ReadonlyMap<string, string>;
  hasCrew?: boolean;
  onOpenPendingJob?: (job: HomeJob) => void;
}

/** Shows a day at its end: its figures, what is left to sort out, what the crew did and the next run. */
export function EndOfDaySheet(props: Props) {
  const showing = useShowing(props.visible, props.pastPendingJobs);
  const { areDetailsShown, showDetails } = showing;
  return (
    <PageSheet
      isFullScreen
      ownHeader
      reachesEdge
      visible={props.visible}
      title={t('dayClosure.endOfDay')}
      onClose={areDetailsShown ? () => showDetails(false) : props.onClose}
    >
      <DayToClose {...props} showing={showing} />
    </PageSheet>
  );
}

function DayToClose(props: Props & { showing: ReturnType<typeof useShowing> }) {
  const { visible, onClose, viewingDate, todayData, tzid, onRefresh, crewJobs, crewNames } = props;
  const date = viewingDate ?? getBusinessToday();
  const { seeFinances } = useOfficePermissions();
  const data = useDayClosureData({ visible, viewingDate, todayData });
  const { pendingJobs, setPendingJobs, ...panels } = props.showing;
  const { areDetailsShown } = panels;
  const refresh = useEffectEvent(() => {
    data.reload();
    onRefresh();
  });
  // Reloads when the team's details are closed: jobs can be invoiced or deleted there, and the next run's clients
  // notified.
  useEffect(() => (areDetailsShown ? () => refresh() : undefined), [areDetailsShown]);
  // Visits that were marked done without a signal are to invoice only once the phone has sent that.
  useReloadOnReturn(() => visible && data.reload());
  const { notice, handleCompleteAllPending, handleHeadHome } = useDayClosureActions({
    ...data,
    pendingJobs,
    setPendingJobs,
    businessCountry: data.profileCountry,
    // Nothing is invoiced here: the bulk review does that.
    ensureInvoiceSetup: async () => null,
    onRefresh: () => {
      // The completed visits may now wait to be invoiced.
      data.reload();
      onRefresh();
    },
    onClose,
    navigation: props.navigation,
  });

  /**
   * `next` may open another modal at once. If that modal has to wait until this one has gone, `ModalLayer` delays it.
   */
  function leave(next?: () => void): void {
    onClose();
    next?.();
  }
  const navigate: typeof props.navigation.navigate = (...target: never) =>
    leave(() => props.navigation.navigate(...target));

  function openPendingJob(job: HomeJob): void {
    const { onOpenPendingJob } = props;
    if (onOpenPendingJob) leave(() => onOpenPendingJob(job));
    else navigate('Home', { filterDate: job.scheduled_date ?? undefined });
  }

  return (
    <>
      <View aria-hidden={areDetailsShown} style={styles.whole}>
        <ModalHeader
          title={t('dayClosure.endOfDay')}
          subtitle={
            date === getBusinessToday()
              ? t('dayClosure.todayLabel')
              : capitalized(weekdayAndDate(date, getDateLocale()))
          }
          onBack={onClose}
        />
        <InlineError variant="banner" message={notice} />
        {data.loading && !data.isRepeated ? (
          <Loading />
        ) : (
          <ScrollView contentContainerStyle={styles.body}>
            <ScoreCard
              earned={seeFinances ? data.earned : undefined}
              completedCount={data.completedCount}
              totalCount={todayData.totalCount}
              timeStats={data.timeStats}
            />
            <ToSortOut
              data={data}
              date={date}
              pendingCount={pendingJobs.length}
              isPendingOpen={panels.isPendingOpen}
              onPending={panels.togglePending}
              pendingReview={
                panels.isPendingOpen && pendingJobs.length ? (
                  <PendingVisits
                    jobs={pendingJobs}
                    tzid={tzid}
                    onMarkDone={({ id }) => void handleCompleteAllPending([id])}
                    onOpen={openPendingJob}
                  />
                ) : null
              }
              onToInvoice={() => leave(props.onOpenBulkReview)}
              onSkipped={() => leave(props.onShowSkipped)}
              onOverdue={() => navigate('JobHistory', owedInvoiceRoute())}
            />
            {visible && props.hasCrew && crewJobs && crewNames ? (
              <EndOfDayCrewSummary
                date={date}
                jobs={crewJobs}
                names={crewNames}
                onReview={() => panels.showDetails(true)}
              />
            ) : null}
            {/* After a failed load, nobody knows whether there is a next run. */}
            {data.nextRunDate || !data.failed ? (
              <NextRun
                date={data.nextRunDate}
                jobs={data.nextRunJobs}
                onNotify={(day) => leave(() => props.onOpenNotify(day))}
              />
            ) : null}
          </ScrollView>
        )}
        <FooterBar>
          <Button
            testID="eod-head-home"
            label={t('dayClosure.headHome')}
            icon="home-outline"
            onPress={() => void handleHeadHome()}
          />
        </FooterBar>
      </View>
      {areDetailsShown ? (
        <DayClosureInSheet date={date} navigate={navigate} onBack={() => panels.showDetails(false)} />
      ) : null}
    </>
  );
}

/** The sheet's own list of pending visits, and which panels are open. Each showing starts afresh. */
function useShowing(visible: boolean, pastPendingJobs: readonly HomeJob[]) {
  const [pendingJobs, setPendingJobs] = useState<HomeJob[]>([]);
  const [isPendingOpen, setPendingOpen] = useState(false);
  const [areDetailsShown, showDetails] = useState(false);
  const source = visible ? pastPendingJobs : null;
  const [copied, setCopied] = useState<readonly HomeJob[] | null>(null);
  if (copied !== source) {
    setCopied(source);
    if (source) {
      setPendingJobs([...source]);
    } else {
      setPendingOpen(false);
      showDetails(false);
    }
  }
  return {
    pendingJobs,
    setPendingJobs,
    isPendingOpen,
    togglePending: () => setPendingOpen((isOpen) => !isOpen),
    areDetailsShown,
    showDetails,
  };
}

const styles = StyleSheet.create({
  whole: { flex: 1 },
  body: { gap: Spacing.lg, padding: Spacing.md },
});

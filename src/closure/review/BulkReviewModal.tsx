import { useContext, useEffect, useLayoutEffect, useState } from 'react';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import type { ScreenProps } from '@/app/navigation/routes';
import { Button } from '@/app/ui/Button';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { PageSheet } from '@/app/ui/PageSheet';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { chooseDialog, toast } from '@/core/dialogs';
import { embeddedRow } from '@/core/embedded';
import { t } from '@/i18n/messages';
import { getCurrencySymbol } from '@/i18n/tax';
import { useInvoiceSetup } from '@/invoicing/setupGate/useInvoiceSetup';
import { useCanServerText } from '@/messaging/serverSms';
import { useDayClosureActions } from '../actions/useDayClosureActions';
import { fetchUninvoicedJob, type UninvoicedJob } from '../day/closureData';
import { type DayClosureData, useDayClosureData } from '../day/useDayClosureData';
import { bulkNotesOn, taxHint } from './bulkNotes';
import { ReviewList } from './ReviewList';
import { ReviewPage } from './ReviewPage';
import { BatchView } from './BatchView';
import { bulkBatchWords, reviewHint } from './batchWords';
import { SetupGate } from './SetupGate';
import { UnsentInvoices } from './UnsentInvoices';
import { useReview } from './useReview';

interface Props {
  visible: boolean;
  navigation: Pick<ScreenProps<'JobHistory'>['navigation'], 'navigate'>;
  onRefresh: () => unknown;
  onClose: () => void;
}

const WINDOW_DAYS = 365;

/** Charges or invoices finished work of the last year that nobody has billed. */
export function BulkReviewModal(props: Props) {
  const { visible, onClose } = props;
  // Each showing gets a new `BulkReview`, so that late results of a closed one can't open the next.
  const [showing, setShowing] = useState({ visible, number: 0 });
  if (visible !== showing.visible) setShowing({ visible, number: showing.number + Number(visible) });
  const [isRunning, setRunning] = useState(false);
  return (
    <PageSheet
      ownHeader
      reachesEdge
      visible={visible}
      title={t('dayClosure.review')}
      isLocked={isRunning}
      onClose={onClose}
    >
      <BulkReview key={showing.number} {...props} onRunning={setRunning} />
    </PageSheet>
  );
}

interface ReviewProps extends Props {
  /** While the last batch runs, the sheet stays open to show its result. */
  onRunning: (isRunning: boolean) => void;
}

function BulkReview({ visible, navigation, onRefresh, onClose, onRunning }: ReviewProps) {
  const insets = useContext(SafeAreaInsetsContext);
  const data = useDayClosureData({ visible, uninvoicedWindowDays: WINDOW_DAYS });
  const gate = useInvoiceSetup();
  const canText = useCanServerText(visible);
  const actions = useDayClosureActions({
    ...data,
    // This review completes no visits.
    pendingJobs: [],
    setPendingJobs: () => {},
    businessCountry: data.profileCountry,
    ensureInvoiceSetup: () => gate.ensureReady(),
    onRefresh,
    onClose,
    navigation,
  });
  const review = useReview({
    actions,
    setUninvoicedJobs: data.setUninvoicedJobs,
    readJob: fetchUninvoicedJob,
  });
  const isOpened = useOpening(data, actions.handleOpenBulkReview, onClose);

  const isRunning = actions.showProcessing && !actions.batchComplete;
  // A layout effect runs before the user can leave the page.
  useLayoutEffect(() => {
    onRunning(isRunning);
    return () => onRunning(false);
  }, [isRunning, onRunning]);

  const { cancel } = gate;
  useEffect(() => {
    if (!visible) cancel();
  }, [visible, cancel]);

  async function remove(job: UninvoicedJob, isCharge: boolean): Promise<void> {
    // A job to charge can be moved to the invoices, until these are sent.
    if (!isCharge || actions.invoiceProcessed) return review.leaveOut(job);
    const client = embeddedRow(job.clients);
    const chosen = await chooseDialog({
      title: client?.name || t('dayClosure.thisJob'),
      message: t('dayClosure.whatToDo'),
      items: [{ label: t('dayClosure.moveToInvoice') }, { label: t('dayClosure.remove'), destructive: true }],
    });
    if (chosen === 0)
      actions.setAutopayClientIds((ids) => new Set([...ids].filter((id) => id !== client?.id)));
    if (chosen === 1) review.leaveOut(job);
  }

  async function headHome(): Promise<void> {
    // Without a home address, the sheet stays open to show a message.
    if (await actions.handleHeadHome()) onClose();
  }

  function page() {
    const { notice, showProcessing } = actions;
    if (showProcessing) {
      return (
        <BatchView
          {...bulkBatchWords(actions)}
          notice={notice}
          isBusy={isRunning}
          onHeadHome={() => void headHome()}
          onClose={onClose}
        >
          <UnsentInvoices jobs={actions.unsentJobs} onChange={actions.setUnsentJobs} />
        </BatchView>
      );
    }
    // If a batch sends nothing, the review is shown again with its jobs.
    if (isOpened) {
      return (
        <ReviewList
          review={review}
          symbol={getCurrencySymbol(data.profileCountry)}
          notice={notice}
          hints={[reviewHint(actions), ...taxHint(data)]}
          leave={{ icon: 'close', label: t('common.back'), onPress: onClose }}
          leaveLabel={t('common.cancel')}
          notesOn={(job, isCharge) => bulkNotesOn(job, isCharge, { ...data, canText })}
          onRemove={(job, isCharge) => void remove(job, isCharge)}
        />
      );
    }
    const hasFailed = data.failed && !data.loading;
    return (
      <ReviewPage
        title={t('dayClosure.review')}
        banners={[notice]}
        footer={<Button variant="quiet" label={t('common.close')} onPress={onClose} />}
      >
        {hasFailed ? <LoadFailed message={t('phaseM1.loadFailed')} onRetry={data.reload} /> : <Loading />}
      </ReviewPage>
    );
  }

  return (
    // The sheet already leaves room for the status bar.
    <SafeAreaInsetsContext value={insets && { ...insets, top: 0 }}>
      <SetupGate gate={gate}>{page()}</SetupGate>
    </SafeAreaInsetsContext>
  );
}

/**
 * Opens the review once the jobs are loaded, or closes the modal when there are none. Returns whether it was opened.
 */
function useOpening(data: DayClosureData, openReview: () => Promise<void>, onClose: () => void): boolean {
  const [isOpened, setOpened] = useState(false);
  const open = useStableCallback(async () => {
    if (isOpened) return;
    if (!data.uninvoicedJobs.length) {
      // The button that opened this may also count visits that share an unsent invoice. The user has to send that
      // invoice elsewhere, so there may be nothing to review.
      toast(t('dayClosure.nothingToReview'));
      return onClose();
    }
    await openReview();
    setOpened(true);
  });
  const isLoaded = !data.loading && !data.failed;
  useEffect(() => {
    if (isLoaded) void open();
  }, [isLoaded, open]);
  return isOpened;
}

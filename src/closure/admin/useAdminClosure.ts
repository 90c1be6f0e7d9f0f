import { useEffect, useRef } from 'react';
import { useInvoiceSetup } from '@/invoicing/setupGate/useInvoiceSetup';
import { useDayClosureActions } from '../actions/useDayClosureActions';
import { fetchDayJob } from '../day/closureData';
import { useReviewedDay } from '../day/useReviewedDay';
import { useReview } from '../review/useReview';
import type { DayClosureProps } from './AdminDayClosureScreen';

export type AdminClosure = ReturnType<typeof useAdminClosure>;

/** A date with all that can be done to its jobs and invoices. */
export function useAdminClosure(date: string, navigation: DayClosureProps['navigation']) {
  const day = useReviewedDay(date);
  const { setUninvoicedJobs, loadClosureDay } = day;
  const gate = useInvoiceSetup();
  const actions = useDayClosureActions({
    ...day,
    // This screen completes no visits.
    pendingJobs: [],
    setPendingJobs: () => {},
    ensureInvoiceSetup: () => gate.ensureReady(),
    onRefresh: loadClosureDay,
    onClose: () => navigation.goBack(),
    navigation,
  });
  const review = useReview({ actions, setUninvoicedJobs, readJob: fetchDayJob });
  const { isSending } = review;
  const isCovered = actions.showBulkReview || actions.showProcessing;

  // Reloads after a batch even if it seemed to fail, as it may have billed jobs.
  const isStale = useRef(false);
  useEffect(() => {
    if (isSending) {
      isStale.current = true;
    } else if (isStale.current && !isCovered) {
      isStale.current = false;
      void loadClosureDay();
    }
  }, [isSending, isCovered, loadClosureDay]);

  /** Leaves the view of the batch, which may still be going on. */
  function leaveBatch(): void {
    isStale.current = isSending;
    actions.setShowProcessing(false);
  }

  function closeBatch(): void {
    leaveBatch();
    void loadClosureDay();
  }
  function headHome(): void {
    leaveBatch();
    void actions.handleHeadHome();
  }

  return {
    day,
    gate,
    actions,
    review,
    /** The review or the view of its batch covers the day. */
    isCovered,
    closeBatch,
    headHome,
  };
}

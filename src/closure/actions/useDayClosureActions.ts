/*
 * Builds the handlers with which a day is closed, all bound to the caller's inputs and to one
 * shared notice. Each render joins the inputs and the notice's setter into one closure object, and
 * the row handlers pass it with their row to the functions that do the work. Those handlers go
 * through useOncePerRow, so a row can't start the same action twice at a time, whereas completing
 * all pending visits is held back as a whole. The handlers of the bulk review are spread in last
 * and write to the same notice.
 */
import { useRef, useState } from 'react';
import { useOneAtATime } from '@/app/ui/useOneAtATime';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { getCachedBusinessId } from '@/core/identity';
import { t } from '@/i18n/messages';
import { openHomeInMaps, readKeptHomeAddress } from '@/messaging/push/headHome';
import { completeAll, completeVisit } from './completing';
import { deleteJob } from './deleting';
import { nudge } from './nudge';
import { markInvoicePaid, markJobPaid, voidInvoice } from './payments';
import { undoCompletion } from './reopening';
import { skipVisit } from './skipping';
import type { Closure, ClosureJob, DayClosureActions, DayClosureInputs, OverdueInvoice } from './types';
import { useBulkReview } from './useBulkReview';

export function useDayClosureActions<
  Job extends ClosureJob,
  Visit extends ClosureJob,
  Invoice extends OverdueInvoice,
>(inputs: DayClosureInputs<Job, Visit, Invoice>): DayClosureActions<Job, Visit, Invoice> {
  const [notice, setNotice] = useState<string | null>(null);
  const [editingJob, setEditingJob] = useState<Job | null>(null);
  const closure: Closure = { ...inputs, setNotice };

  async function headHome(): Promise<boolean> {
    setNotice(null);
    // Only null or undefined leads to the kept address, because ?? passes on every other value.
    const address = inputs.homeAddress ?? (await readKeptHomeAddress(getCachedBusinessId()));
    const isShown = await openHomeInMaps(address);
    if (!isShown) setNotice(t('dayClosure.noHomeAddress'));
    return isShown;
  }

  return {
    notice,
    setNotice,
    editingJob,
    setEditingJob,
    handleCompleteJob: useOncePerRow((visit: Visit) => completeVisit(closure, visit)),
    handleCompleteAllPending: useOneAtATime((ids?: string[]) => completeAll(closure, ids)),
    handleSkipPendingJob: useOncePerRow((visit: Visit) => skipVisit(closure, visit)),
    handleUndoJob: useOncePerRow((job: Job) => undoCompletion(closure, job)),
    handleDeleteJob: useOncePerRow((job: Job | Visit) => deleteJob(closure, job)),
    handleHeadHome: useStableCallback(headHome),
    handleMarkJobPaid: useOncePerRow((job: Job) => markJobPaid(closure, job)),
    handleMarkPaid: useOncePerRow((invoice: Invoice) => markInvoicePaid(closure, invoice)),
    handleVoidInvoice: useOncePerRow((invoice: Invoice) => voidInvoice(closure, invoice)),
    handleNudge: useOncePerRow((invoice: Invoice) => nudge(closure, invoice)),
    ...useBulkReview(inputs, setNotice),
  };
}

/** Ignores taps on a row while its action runs. Other rows aren't affected. */
function useOncePerRow<Item extends { id: string }>(action: (row: Item) => Promise<void>) {
  // Each handler has its own set, so a running completion holds back a second completion of that
  // row but not its skip. A ref changes at once, without waiting for a render.
  const running = useRef(new Set<string>());
  return useStableCallback(async (row: Item): Promise<void> => {
    if (running.current.has(row.id)) return;
    running.current.add(row.id);
    try {
      await action(row);
    } finally {
      // Runs after a failure too, or the row would ignore every later tap.
      running.current.delete(row.id);
    }
  });
}

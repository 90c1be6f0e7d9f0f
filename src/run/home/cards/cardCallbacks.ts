import type { JobCardCallbacks } from '../../cards/jobCard/types';
import type { HomeScope } from '../scope';
import type { HomeJob } from '../types';
import { toastFailure } from './toastFailure';
import type { RunCompletion } from './useCompletion';
import type { RunUndo } from './useUndo';

/** What the cards call in other parts of the screen. The functions may be new in each render. */
export interface CardHostActions {
  completion: RunCompletion;
  undoVisit: RunUndo['undoVisit'];
  openInvoiceSheetFor: (job: HomeJob) => unknown;
  markJobPaid: (job: HomeJob) => unknown;
  deleteJobFromRun: (id: string) => unknown;
  openCardMap: (job: HomeJob) => unknown;
  startWithTimeTip: (id: string) => unknown;
  reviewTimes: (job: HomeJob) => unknown;
}

/** Returns the screen's latest values. A job's callbacks call this at each tap, so they can stay the same. */
export type CurrentHome = () => HomeScope & CardHostActions;

type Home = ReturnType<CurrentHome>;

/** Makes callbacks that tell the user of their failures. */
const tapsOn =
  (current: CurrentHome) =>
  <Args extends unknown[]>(action: (home: Home, ...args: Args) => unknown): ((...args: Args) => unknown) =>
  async (...args) => {
    try {
      await action(current(), ...args);
    } catch (failure) {
      toastFailure(failure);
    }
  };

async function skip({ data }: Home, job: HomeJob, reason: string): Promise<void> {
  await data.skipJob(job.id, reason);
  if (job.seasonal_plan_id) await data.fetchRemoteData();
}

function edit({ modals }: Home, job: HomeJob): void {
  modals.setSelectedJobForEdit(job);
  modals.setEditModalVisible(true);
}

/** Opens the map, and ends the running job at the same time, as the user is leaving for the next one. */
const navigateTo = (home: Home, job: HomeJob) =>
  Promise.all([home.data.autoCloseOnNavigate(job.id), home.openCardMap(job)]);

const invoice = (home: Home, job: HomeJob) =>
  job.payment_status === 'unpaid' || job.payment_status === 'prepaid'
    ? home.completion.invoiceJob(job)
    : home.openInvoiceSheetFor(job);

export function jobCardCallbacks(current: CurrentHome, job: HomeJob, canCharge: boolean): JobCardCallbacks {
  const tap = tapsOn(current);
  const { id, quote_visit_id: quoteId } = job;
  return {
    onCompleteDone: tap((home) => home.completion.completeFromRun(job, 'done')),
    onCompleteBill: tap((home) => home.completion.completeFromRun(job, 'bill')),
    onCompleteCharge: canCharge ? () => current().completion.completeAndCharge(job) : undefined,
    onFinishQuote: quoteId ? tap((home) => home.completion.finishQuote(quoteId)) : undefined,
    onSkip: tap((home, reason: string) => skip(home, job, reason)),
    onNotesChange: tap((home, notes: string, before: string) => home.data.updateJobNotes(id, notes, before)),
    onStart: tap((home) => home.startWithTimeTip(id)),
    onStop: tap((home) => home.data.stopJob(id)),
    onTimeOverride: tap((home) => home.reviewTimes(job)),
    onEdit: tap((home) => edit(home, job)),
    onReschedule: tap((home) => home.modals.openReschedule(job)),
    onLockChanged: tap((home) => home.data.fetchRemoteData()),
    onContactSaved: tap((home) => home.data.fetchRemoteData()),
    onMap: tap((home) => navigateTo(home, job)),
    onInvoice: tap((home) => invoice(home, job)),
    onDeleteJob: tap((home) => home.deleteJobFromRun(id)),
    onUncomplete: tap((home) => home.undoVisit(id)),
    // A skipped visit has no invoice sheet: its card opens its own options.
    onOpenMenu: job.status === 'completed' ? tap((home) => home.openInvoiceSheetFor(job)) : undefined,
    onMarkPaid: tap((home) => home.markJobPaid(job)),
  };
}

export function routeStopCallbacks(current: CurrentHome, job: HomeJob) {
  const tap = tapsOn(current);
  return {
    onComplete: tap((home) => home.completion.completeFromRun(job, 'done')),
    onUncomplete: tap((home) => home.undoVisit(job.id)),
    onSkip: tap((home, reason: string) => skip(home, job, reason)),
    onEdit: tap((home) => edit(home, job)),
    onMap: tap((home) => home.openCardMap(job)),
    onTimeReview: tap((home) => home.reviewTimes(job)),
  };
}

/*
 * Deletes a row of a job list after asking, by archiving the visit on the server or, for a row
 * that stands for an invoice alone, by voiding that invoice. `deleteJobRow` leads the way: season
 * offer, payment check, question, and only then the request. The row leaves the list before the
 * request is sent, so a refusal or failure has to go through `putBack`, which restores it. If the
 * server can't be reached, the visit's deletion is queued with the same conditions as the online
 * one. `deleteJobSoft` turns the server's answer into a `JobDeleteResult`, from which the later
 * steps choose their messages.
 */
import { chooseDialog, confirmDialog } from '@/core/dialogs';
import { getClient } from '@/core/backend/state';
import { getCachedBusinessId } from '@/core/identity';
import { isRecord } from '@/core/json';
import { amountText } from '@/core/money';
import { dataOf, isOfflineFailure } from '@/core/net';
import { deleteJobOffline } from '@/core/offline/writers';
import type { ShownStatus, PaymentStatus } from '@/core/states';
import { tellOfVoidedInvoices } from '@/core/voidedInvoices';
import { t, tPlural } from '@/i18n/messages';
import { voidUnpaidInvoice } from '../writes/voidInvoices';
import { pulseWarning } from '@/platform/haptics';
import { offerSkipOrEndSeason } from './billingSeason';
import { isMoneyCommitted } from '../job';
import type { JobDeleteResult } from '../types';
import { authoredBy, signedInMember } from '../writes/member';
import { withClientsRepeatingJobs } from '../writes/phoneCopy';
import type { ChangeAuthor } from '../writes/types';
import { writeJobsOnline } from '../writes/writeOnline';

// A deleted visit is only archived.

interface DeleteQuestion {
  recurring: boolean;
  title?: string;
  message?: string;
  confirmLabel?: string;
}

export async function confirmJobDelete({
  recurring,
  title = t('jobCard.overflow.deleteJob'),
  message,
  confirmLabel = t('common.delete'),
}: DeleteQuestion): Promise<'this_one' | 'all_future' | 'cancel'> {
  // A visit that doesn't repeat has no scope to choose, so a plain yes counts as 'this_one'.
  if (!recurring) {
    const isSure = await confirmDialog({
      title,
      message: message ?? t('jobCard.deleteJobBody'),
      confirmText: confirmLabel,
      destructive: true,
    });
    return isSure ? 'this_one' : 'cancel';
  }
  // The order of the items matters, as the answer comes back as an index. Without a `message`,
  // `filter(Boolean)` keeps the title from starting with a blank line.
  const chosen = await chooseDialog({
    title: [message, t('jobCard.deleteRecurringPrompt')].filter(Boolean).join('\n\n'),
    items: [{ label: t('jobCard.justThisOne') }, { label: t('jobCard.deleteAllFuture'), destructive: true }],
  });
  // Index 0 gives 'this_one' and 1 gives 'all_future'. A dialog closed without a choice becomes
  // -1, which finds nothing in the list and so ends as 'cancel'.
  return (['this_one', 'all_future'] as const)[chosen ?? -1] ?? 'cancel';
}

interface Deletion {
  jobId: string;
  sweepFuture?: boolean;
  /** See `deleteConditions`. */
  seen?: Seen;
}

/**
 * Derived from `deleteConditions`, so the two can't drift apart. A null status becomes undefined
 * there and drops out of the JSON, while a null date is sent as null.
 */
type Seen = Partial<ReturnType<typeof deleteConditions>>;

/** The visit as the list shows it. If somebody has done or moved it since, the backend refuses to delete it. */
export const deleteConditions = ({
  status,
  scheduled_date,
}: Pick<JobListRow, 'status' | 'scheduled_date'>) => ({
  status: status === 'pending_sync' ? 'pending' : (status ?? undefined),
  scheduled_date,
});

/**
 * Archives a visit, with `sweepFuture` also the untouched ones that follow. Their invoices become void, unless they
 * bill other work too. Refused once money was taken or is on its way.
 */
export async function deleteJobSoft({
  jobId,
  sweepFuture = false,
  seen,
}: Deletion): Promise<JobDeleteResult> {
  // Without `seen`, `p_seen` is undefined and isn't sent, so the deletion then carries no
  // conditions.
  const args = { p_job_id: jobId, p_sweep_future: sweepFuture, p_seen: seen };
  const answer = await writeJobsOnline(
    await withClientsRepeatingJobs(jobId),
    () => dataOf(getClient().rpc('archive_job_with_recurrence_scope', args), 8000),
    (result) => isRecord(result) && result.archived === true,
  );
  // Such an answer doesn't tell whether the visit was archived. `archiveRow` catches this error
  // like a failed request.
  if (!isRecord(answer)) throw new Error(t('jobCard.deleteInvalidResult'));
  const { archived, changed, blocked_by_payment, sweep_refused, other_lineage_remaining, invoice_kept } =
    answer;
  // Comes before the check of `archived`, so voided invoices are reported whatever else the answer
  // says. A missing count becomes 0.
  tellOfVoidedInvoices(Number(answer.invoices_voided) || 0);
  // Only a literal true counts as archived. The flags below are compared in the same way, so a
  // missing field reads as false.
  if (archived !== true) {
    return {
      archived: false,
      isChanged: changed === true,
      blockedByPayment: blocked_by_payment === true,
      isInvoiceKept: false,
      sweepFailed: false,
      otherLineageRemaining: 0,
    };
  }
  // The visit itself is gone at this point. `sweepFailed` means that the later visits were to go
  // too but the server left them, so it can't be true for a single deletion.
  return {
    archived: true,
    isChanged: false,
    blockedByPayment: false,
    isInvoiceKept: invoice_kept === true,
    sweepFailed: sweepFuture && sweep_refused === true,
    otherLineageRemaining: Number(other_lineage_remaining) || 0,
  };
}

export const otherLineageMessage = (count: number): string => tPlural('jobCard.otherLineageKept', count);

/** The warning to show if a deletion left something behind. Of several, only the most important one. */
export function deletionWarning(result: JobDeleteResult): { title: string; message: string } | null {
  // The order of these checks is the ranking. With a refused sweep and 2 visits of another series
  // left, only the sweep is mentioned.
  if (result.sweepFailed) {
    return { title: t('invoices.futureVisitsKeptTitle'), message: t('jobCard.sweepFailed') };
  }
  if (result.isInvoiceKept) {
    return { title: t('invoices.invoiceStillLiveTitle'), message: t('jobCard.invoiceKept') };
  }
  if (result.otherLineageRemaining > 0) {
    const message = otherLineageMessage(result.otherLineageRemaining);
    return { title: t('invoices.separateSeriesKeptTitle'), message };
  }
  return null;
}

interface RowClient {
  id?: string | null;
  name?: string | null;
}

/** A row of any list of jobs. With `_invoiceId` it stands for an invoice alone, not for a visit. */
export interface JobListRow {
  id: string;
  user_id?: string | null;
  client?: RowClient | RowClient[] | null;
  clients?: RowClient | RowClient[] | null;
  client_id?: string | null;
  clientId?: string | null;
  clientName?: string | null;
  _invoiceId?: string | null;
  /**
   * The invoice that bills this visit. Unlike with `_invoiceId`, the row is still a visit and gets
   * archived.
   */
  invoice_id?: string | null;
  seasonal_plan_id?: string | null;
  status?: ShownStatus | null;
  payment_status?: PaymentStatus | null;
  price?: number | null;
  frequency?: string | null;
  scheduled_date?: string | null;
}

export interface DeleteRowRequest<Row extends JobListRow = JobListRow> {
  job: Row;
  feedback: {
    notify: (title: string, message: string) => Promise<unknown> | void;
    toastMsg: (text: string) => void;
  };
  /**
   * Called once the user has agreed, before the server has answered. `restoreRow` must be able to
   * undo it.
   */
  removeRow: (row: Row) => void;
  restoreRow: (row: Row) => void;
  removeInvoice?: (invoiceId: string) => void;
  refresh: () => Promise<unknown> | void;
  onStart?: () => void;
  /**
   * Without this, a successful deletion refreshes the list only if later visits went too.
   */
  refreshAfterSuccess?: boolean;
  onSeasonalChanged?: (outcome: 'skipped' | 'ended', planId: string) => void;
}

/**
 * Asks, and then deletes a row of a list of jobs. Returns whether the row was deleted. Without a network, a visit's
 * deletion is queued.
 */
export async function deleteJobRow<Row extends JobListRow>(request: DeleteRowRequest<Row>): Promise<boolean> {
  const { job, feedback, removeRow, onStart } = request;
  // Runs before any question, so also when the user cancels in the end.
  onStart?.();
  // A visit handled as part of a season isn't deleted as a row, hence false, even if it was
  // skipped or its season ended.
  if (!job._invoiceId && (await offerSkipIfSeason(request))) return false;
  // Saves the user a pointless question. The row may be out of date, so `archiveRow` still handles
  // a refusal because of a payment.
  if (isMoneyCommitted(job.payment_status)) {
    await feedback.notify(t('invoices.cannotDeleteTitle'), t('invoices.cannotDeleteBody'));
    return false;
  }
  const scope = await askToDelete(job);
  if (scope === 'cancel') return false;

  pulseWarning();
  removeRow(job);
  return job._invoiceId ? voidRow(request, job._invoiceId) : archiveRow(request, scope === 'all_future');
}

const businessOf = ({ user_id }: JobListRow): string | null => user_id || getCachedBusinessId();

function clientOf({ client, clients, clientId, clientName }: JobListRow): RowClient | null {
  // `flat` lets a single object and an array be read alike: both yield their first client. Null or
  // an empty array yields nothing, and `clients` is tried next.
  const embedded = [client].flat()[0] ?? [clients].flat()[0];
  return embedded ?? (clientId || clientName ? { id: clientId, name: clientName } : null);
}

/** Offers to skip a visit of a season that still bills, or to end the season. Returns whether this is such a visit. */
async function offerSkipIfSeason<Row extends JobListRow>(request: DeleteRowRequest<Row>): Promise<boolean> {
  const { job, feedback, refresh, onSeasonalChanged } = request;
  const businessId = businessOf(job);
  // The normal deletion then goes on. For a visit, `archiveRow` reports the unknown account after
  // the question.
  if (!businessId) return false;
  const choice = await offerSkipOrEndSeason(job, businessId, clientOf(job)?.name, (message, isError) =>
    feedback.notify(t(isError ? 'common.error' : 'seasonals.deleteChoiceTitle'), message),
  );
  if (!choice) return false;
  const { outcome, planId } = choice;
  // With any other outcome nothing is refreshed, but the result is still true, so that the normal
  // deletion doesn't follow.
  if (outcome === 'skipped' || outcome === 'ended') {
    onSeasonalChanged?.(outcome, planId);
    await refresh();
  }
  return true;
}

function askToDelete(job: JobListRow) {
  const { status, price, frequency, scheduled_date, _invoiceId } = job;
  const client = clientOf(job);
  const texts = {
    name: client?.name || t('dayClosure.unknown'),
    amount: amountText(price),
  };
  // Finished work with a price gets its own warning and never offers the later visits. A null
  // price counts as 0 and leads to the normal question.
  if (status === 'completed' && Number(price) > 0) {
    return confirmJobDelete({
      recurring: false,
      title: t('invoices.deleteCompletedJobTitle'),
      message: t('invoices.deleteCompletedJobMessage', texts),
      confirmLabel: t('invoices.deleteAnyway'),
    });
  }
  const clientId = job.client_id || job.clientId || client?.id;
  // The scope is asked only for a pending visit with a frequency, a client and a date. A weekly
  // visit that is `pending_sync` gets the plain question.
  return confirmJobDelete({
    recurring: !_invoiceId && status === 'pending' && !!frequency && !!clientId && !!scheduled_date,
    message: t('invoices.archiveJobConfirm', texts),
  });
}

async function voidRow<Row extends JobListRow>(
  request: DeleteRowRequest<Row>,
  invoiceId: string,
): Promise<boolean> {
  try {
    // Voiding has no offline queue, so a lost connection puts the row back like any other failure.
    await voidUnpaidInvoice(invoiceId);
  } catch {
    return putBack(request, t('common.error'), t('invoices.couldNotVoidInvoiceBody'));
  }
  request.removeInvoice?.(invoiceId);
  if (request.refreshAfterSuccess) await request.refresh();
  return true;
}

async function archiveRow<Row extends JobListRow>(
  request: DeleteRowRequest<Row>,
  sweepFuture: boolean,
): Promise<boolean> {
  const { job, feedback, removeInvoice, refresh, refreshAfterSuccess } = request;
  if (!businessOf(job)) return putBack(request, t('common.error'), t('invoices.couldNotResolveAccount'));
  // Read before the request, so that a queued deletion is credited to whoever was signed in when
  // it began.
  const member = signedInMember();
  let result: JobDeleteResult;
  try {
    result = await deleteJobSoft({ jobId: job.id, sweepFuture, seen: deleteConditions(job) });
  } catch (failure) {
    // Some connection failures are recognised only by their text. They lead to the queue, and
    // other errors put the row back.
    const isUnreached = isOfflineFailure(failure) || /network|fetch/i.test((failure as Error).message);
    if (isUnreached) return queueDeletion(request, sweepFuture, member);
    return putBack(request, t('common.error'), t('invoices.couldNotDeleteJob'));
  }
  if (result.isChanged) return putBack(request, t('common.error'), t('phase3.bookingChanged'));
  if (result.blockedByPayment) {
    return putBack(request, t('alerts.alreadyPaid'), t('jobCard.paidJobBlocked'));
  }
  // An invoice that bills other work too stays live, and so must stay in the list.
  if (job.invoice_id && !result.isInvoiceKept) removeInvoice?.(job.invoice_id);
  const left = deletionWarning(result);
  if (left) await feedback.notify(left.title, left.message);
  // `removeRow` took away just one row. After a sweep the later visits are still listed until the
  // refresh.
  if (refreshAfterSuccess || (sweepFuture && !result.sweepFailed)) await refresh();
  return true;
}

async function queueDeletion<Row extends JobListRow>(
  request: DeleteRowRequest<Row>,
  sweepFuture: boolean,
  member: ChangeAuthor,
): Promise<boolean> {
  try {
    await deleteJobOffline(
      request.job.id,
      { sweepFuture, seen: deleteConditions(request.job) },
      authoredBy(member),
    );
  } catch (failure) {
    return putBack(request, t('common.error'), (failure as Error).message);
  }
  // The row stays removed and nothing is refreshed, as the server doesn't know of the deletion
  // yet.
  request.feedback.toastMsg(t(sweepFuture ? 'invoices.deleteQueuedAllFuture' : 'invoices.deleteQueuedOne'));
  return true;
}

async function putBack<Row extends JobListRow>(
  { job, restoreRow, feedback, refresh }: DeleteRowRequest<Row>,
  title: string,
  message: string,
): Promise<false> {
  // The row is back before the message opens. The refresh then replaces it with the server's
  // state, which matters if somebody else has changed the visit.
  restoreRow(job);
  await feedback.notify(title, message);
  await refresh();
  return false;
}

import { longToast } from '@/core/dialogs';
import type { Json, Row } from '@/core/database';
import { fieldsOf } from '@/core/json';
import { isOfflineFailure } from '@/core/net';
import { t } from '@/i18n/messages';
import { tellOfVoidedInvoices } from '../voidedInvoices';
import { sendNewJob } from './sendNewJob';
import { marksDone, hasOnlyWork, type QueuedAction, workColumnsIn } from './queue';
import { completeSeasonalVisit } from './seasonVisits';
import { FollowUpFailed, type Sender, type Sent } from './sender';
import { hasMoved, sendUpdate } from './sendUpdate';
import { replaySteps } from './steps';

/** The errors if only the server may make the change, or if the member may no longer change the job. */
const NOT_ALLOWED =
  /(job|invoice)_stripe_columns_server_only|job_payment_status_server_only|crew_job_change_not_allowed/;

/** Throws if another attempt may succeed. */
export async function replayJobAction(action: QueuedAction, sender: Sender): Promise<Sent> {
  try {
    const sent = await senders[action.op](action, sender);
    if (sent.row) await finish(action, sent, sent.row);
    return sent;
  } catch (failure) {
    if (NOT_ALLOWED.test((failure as Error).message)) return { result: 'conflict' };
    throw failure;
  }
}

/** What the phone has to do once a job is saved. */
async function finish(action: QueuedAction, sent: Sent, row: Partial<Row<'jobs'>>): Promise<void> {
  const { entityId, op, reanchor, bushNoteId } = action;
  const steps = replaySteps();
  try {
    if (op === 'CREATE' && row.id && row.id !== entityId) await steps.remapQueuedPhotoJobId(entityId, row.id);
    const isConflict = sent.result === 'conflict';
    if (reanchor && !row.seasonal_plan_id && (!isConflict || hasMoved(action, row))) {
      await steps.queueReanchor({
        ...reanchor,
        jobId: row.id ?? reanchor.jobId,
        originalDate: (sent.result === 'saved' && sent.movedFrom) || reanchor.originalDate,
        // Copy only the new day to the series: the visit's other values may be somebody else's.
        ...(isConflict && { changed: ['scheduled_date'] }),
      });
    }
    if (op === 'CREATE' && bushNoteId) await steps.deleteNote(bushNoteId);
  } catch (failure) {
    throw new FollowUpFailed(failure, row, true);
  }
}

const senders = {
  SEASONAL_COMPLETE: completeSeasonalVisit,
  CREATE: sendNewJob,
  UPDATE: updateJob,
  DELETE: deleteJob,
};

/**
 * Copies the visit's earlier changes to its series, before the next change of the visit is sent. After that, it may be
 * too late: the visit may be closed, or have a price that isn't meant for the series.
 */
async function letSeriesFollow(jobId: string, columns: string[]): Promise<void> {
  const unreached = await replaySteps().finishPendingReanchors([jobId], columns);
  if (unreached.length) throw new Error('Network request failed');
}

async function updateJob(action: QueuedAction, sender: Sender): Promise<Sent> {
  await letSeriesFollow(action.entityId, Object.keys(action.payload));
  try {
    return await sendUpdate(action, sender);
  } catch (failure) {
    if (!marksDone(action) || hasOnlyWork(action) || isOfflineFailure(failure)) throw failure;
    // Perhaps only the edit was refused, because of its price or its text. Send the Done without it.
    const sent = await sendUpdate({ ...action, payload: workColumnsIn(action) }, sender);
    if (sent.result === 'saved') throw new FollowUpFailed(failure, sent.row);
    return sent;
  }
}

async function deleteJob({ entityId, payload, seen }: QueuedAction, sender: Sender): Promise<Sent> {
  await letSeriesFollow(entityId, ['status']);
  const answer = await sender
    .ask(
      sender.client.rpc('archive_job_with_recurrence_scope', {
        p_job_id: entityId,
        p_sweep_future: payload.sweepFuture === true,
        p_seen: seen as Json,
      }),
    )
    .catch((failure: Error) => {
      if (/seasonal_visit_delete_refused/i.test(failure.message)) return { blocked_by_payment: true };
      throw failure;
    });
  const { archived, changed, blocked_by_payment, not_found, sweep_refused, ...invoices } = fieldsOf(answer);
  if (archived === true) {
    tellOfVoidedInvoices(Number(invoices.invoices_voided) || 0);
    if (invoices.invoice_kept === true) longToast(t('jobCard.invoiceKept'), 'error');
    // The later visits stayed, as somebody has done or skipped this visit meanwhile.
    if (sweep_refused === true) return { result: 'conflict', row: null };
    return { result: 'over', row: { id: entityId, archived: true } };
  }
  if (changed === true || blocked_by_payment === true) return { result: 'conflict' };
  if (not_found === true) return { result: 'over' };
  throw new Error('Delete returned an invalid result');
}

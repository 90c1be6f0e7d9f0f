import { toast } from '@/core/dialogs';
import { requireBusinessId } from '@/core/identity';
import { DataError, dataOf } from '@/core/net';
import { t } from '@/i18n/messages';
import { dropReanchor, queueReanchor, reanchorSeries } from '@/jobs/series/reanchor';
import type { ReanchorIntent } from '@/jobs/types';
import { saveDayOrder } from '@/scheduling/dayOrderData';
import { storedManualJobTime } from '@/scheduling/locks/manualTime';
import { fixedStartTime } from '../derived';
import { fetchDayIds } from '../records/dayOrder';
import { buildSeriesDateMove, type SeriesCheck, type SeriesDateMove } from '@/jobs/series/clientSeries';
import type { VisitRow } from '@/jobs/visits';
import { versionAfterOwnWrites } from '@/jobs/writes/phoneCopy';
import { jobsUpdate } from '@/jobs/writes/writeData';
import { NotSentError, updateJobsOnline, writeJobsOnline } from '@/jobs/writes/writeOnline';
import type { Wizard, WizardState } from '../types';
import { BookingError, isUnanswered, moveUnconfirmed, noUser } from './failures';
import type { Placement } from './placement';
import { finishSavedBooking, rememberSavedBooking } from './savedBooking';

type Found = Pick<SeriesCheck, 'candidate' | 'offline'>;

/**
 * Moves the client's existing series to the chosen day, instead of booking a second one, and ends the wizard. `found`
 * is the series, if it was read again. Without `found`, the series that the owner saw is moved.
 */
export async function moveExistingSeries(
  w: Wizard,
  place: Placement,
  found: Found = { candidate: w.store.get().seriesCandidate },
): Promise<void> {
  const { date, bushNoteId } = w.store.get();
  const businessId = requireBusinessId(noUser());
  const visit = found.candidate?.movable && !found.offline ? found.candidate.visit : null;
  if (!visit) return w.store.set({ seriesCandidate: found.candidate, seriesChoice: null });
  const objection = objectionTo(visit, date, fixedStartTime(w));
  if (objection) return w.store.set(objection);

  const move = buildSeriesDateMove(visit, businessId, date, place.sortOrder);
  await writeJobsOnline([visit.id], () => moveNextVisit(visit, move)).catch((failure: unknown) => {
    throw isUnanswered(failure) && !(failure instanceof NotSentError) ? moveUnconfirmed() : failure;
  });
  const series = await reanchorSeries(move.reanchor);
  if (series === 'refused') {
    const isBack = await putBack(visit, move).catch(() => false);
    const stepMessage = t(isBack ? 'quickAdd.seriesMoveRestored' : 'quickAdd.seriesMoveNeedsReview');
    return w.store.set({ stepMessage, seriesMoveNeedsReview: !isBack });
  }

  const isInOrder = place.isUnchecked || (await renumberDays(move.reanchor, place));
  if (!isInOrder) toast(t('quickAdd.seriesMovedOrderPending'));
  else if (series === 'done') toast(t('quickAdd.seriesMoved'));

  if (bushNoteId) {
    const jobId = visit.id;
    const receipt = { businessId, jobId, date, orderedIds: [jobId], preserveCurrentOrder: true, bushNoteId };
    await rememberSavedBooking(w, receipt);
    await finishSavedBooking(w, receipt, businessId);
  }
  w.props.onJobBooked?.(date);
  w.props.onSuccess();
}

function objectionTo(visit: VisitRow, date: string, time: string | null): Partial<WizardState> | null {
  if (storedManualJobTime(visit.fixed_start_time) !== time) {
    return { stepMessage: t('quickAdd.manualTimeExistingSeriesMismatch') };
  }
  if (!visit.scheduled_date)
    return { seriesCheck: 'unknown', stepMessage: t('quickAdd.seriesCheckUnavailable') };
  return visit.scheduled_date === date ? { stepMessage: t('quickAdd.seriesAlreadyOnDay') } : null;
}

/**
 * Moves the series' next visit. The change of the later visits is queued first: if the move is saved but its answer
 * gets lost, they still follow.
 */
async function moveNextVisit(visit: VisitRow, move: SeriesDateMove): Promise<void> {
  const intentId = await queueReanchor(move.reanchor);
  const hasMoved = await updateIfMovable(visit, move).catch(async (failure: unknown) => {
    const isRefusal = failure instanceof DataError && !!failure.code && !failure.status;
    // Without a clear answer, the visit may have moved after all, and the later visits must follow. Their change is
    // queued again: if the queue sent it before the visit moved, the queue has dropped it.
    await (isRefusal ? dropReanchor(intentId) : queueReanchor(move.reanchor));
    throw failure;
  });
  if (hasMoved) return;
  await dropReanchor(intentId);
  throw new BookingError(t('quickAdd.futureVisitsUnchanged'));
}

async function updateIfMovable(visit: VisitRow, { updates, reanchor }: SeriesDateMove): Promise<boolean> {
  const version = await versionAfterOwnWrites(visit.id, visit.updated_at);
  if (!version) return false;
  const update = jobsUpdate(updates)
    .eq('id', visit.id)
    .eq('user_id', reanchor.businessId)
    .eq('status', 'pending')
    .eq('archived', false)
    .is('seasonal_plan_id', null)
    .is('invoice_id', null)
    .is('bill_to_invoice_id', null)
    .eq('payment_status', 'unpaid')
    .eq('scheduled_date', reanchor.originalDate)
    .eq('updated_at', version);
  return (await dataOf(update.select('id'))).length > 0;
}

/** Moves the visit back, unless somebody has changed it since. */
async function putBack(visit: VisitRow, { updates, reanchor }: SeriesDateMove): Promise<boolean> {
  const { scheduled_date, sort_order, confirmation_sent_at, email_status, resend_message_id } = visit;
  const before = { scheduled_date, sort_order, confirmation_sent_at, email_status, resend_message_id };
  const restored = await updateJobsOnline([visit.id], before, (update) =>
    update
      .eq('user_id', reanchor.businessId)
      .in('status', ['pending', 'completed'])
      .eq('payment_status', 'unpaid')
      .is('invoice_id', null)
      .eq('scheduled_date', reanchor.newDate)
      .eq('updated_at', updates.updated_at),
  );
  return restored.length > 0;
}

/** Returns whether the order of both days is saved. */
async function renumberDays(
  { businessId, jobId, newDate, originalDate }: ReanchorIntent,
  { dayIds, position }: Placement,
): Promise<boolean> {
  const run = dayIds.filter((id) => id !== jobId);
  run.splice(position, 0, jobId);
  const days = await Promise.allSettled([
    saveDayOrder(newDate, run),
    fetchDayIds(businessId, originalDate).then((left) => saveDayOrder(originalDate, left)),
  ]);
  return days.every(({ status }) => status === 'fulfilled');
}

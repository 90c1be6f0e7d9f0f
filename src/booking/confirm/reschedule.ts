import { longToast } from '@/core/dialogs';
import { requireBusinessId } from '@/core/identity';
import { isSameJson } from '@/core/json';
import { withAuthRetry } from '@/core/session';
import { t } from '@/i18n/messages';
import { changedColumns, isMoneyCommitted, type Job, type JobUpdate } from '@/jobs/job';
import { moveJob } from '@/jobs/series/moveJob';
import { billingSeasonMoveCopy, moveBillingSeasonVisit } from '@/jobs/series/seasonMove';
import type { ReanchorIntent, RecurringDateScope } from '@/jobs/types';
import { lockUpdate } from '@/scheduling/locks/jobLocks';
import { storedManualJobTime } from '@/scheduling/locks/manualTime';
import { billingSeasonForJob } from '@/jobs/series/billingSeason';
import { fixedStartTime } from '../derived';
import { cadenceFieldsForVisitUpdate, endConditionFromJob } from '@/jobs/fields/endCondition';
import { requiredJobLength, rescheduledVisitLength } from '@/jobs/fields/lengths';
import { askMoveScope, promptRecurringDateScope } from '@/jobs/series/moveScope';
import { writeJob } from '@/jobs/writes/writeJob';
import { CLIENT_NOT_TOLD } from '@/jobs/series/clientSeries';
import type { Wizard, WizardState } from '../types';
import { BookingError, isUnanswered, moveUnconfirmed, noUser } from './failures';
import type { Placement } from './placement';

export interface Rescheduled {
  jobId: string;
  /** The visit's day before the move. */
  sourceDate: string | null;
  /** Set if the later visits still have to follow. */
  reanchor?: ReanchorIntent;
}

interface Change {
  /** As the owner saw it. */
  job: Job;
  businessId: string;
  date: string;
  time: string | null;
  isForAll: boolean;
  updates: JobUpdate;
}

/**
 * Saves the visit's new day or time; the caller then saves the day's order. Returns "stop" if the owner cancels or has
 * to enter a length, or if the change was queued.
 */
export async function rescheduleVisit(w: Wizard, place: Placement): Promise<Rescheduled | 'stop'> {
  const state = w.store.get();
  const job = visitToMove(w);
  const time = fixedStartTime(w);
  const businessId = requireBusinessId(noUser());

  const isNewDay = !!job.scheduled_date && job.scheduled_date !== state.date;
  if (isNewDay && staysOffTheRun(job)) throw new BookingError(t('quickAdd.undoSkipFirst'));

  const hasNewTime = storedManualJobTime(job.fixed_start_time) !== time;
  const scope = await askScope(job, state.date, hasNewTime);
  if (scope === 'cancel') return 'stop';
  const isForAll = scope === 'all_following';
  if (isForAll && !requiredJobLength(state.duration)) {
    w.store.set({ stepMessage: t('phase4.lengthRequired') });
    return 'stop';
  }

  // `fixed_start_time` is written only if the owner changed it: another phone may have changed it meanwhile.
  const placing = {
    scheduled_date: state.date,
    sort_order: place.sortOrder,
    ...(hasNewTime && lockUpdate(time)),
    start_time: time,
  };
  // Only the day, place and time of a completed visit can change.
  const updates = job.status === 'completed' ? placing : { ...placing, ...openVisit(job, state, isForAll) };
  const change = { job, businessId, date: state.date, time, isForAll, updates };
  const saved = await (isNewDay ? moveToDay(change) : changeOnDay(change)).catch((failure: unknown) => {
    throw isUnanswered(failure) ? moveUnconfirmed() : failure;
  });
  if (saved !== 'queued') return { jobId: job.id, sourceDate: job.scheduled_date, ...saved };

  longToast(t(isForAll ? 'quickAdd.seriesSavedOffline' : 'quickAdd.rescheduleSavedOffline'));
  w.props.onSuccess();
  return 'stop';
}

function visitToMove({ props, store }: Wizard): Job {
  const job = props.jobToReschedule;
  if (!job) throw new BookingError(t('quickAdd.saveJobFailed'));
  return {
    ...job,
    // A visit that was booked offline may be on the server by now.
    status: job.status === 'pending_sync' ? 'pending' : job.status,
    clientId: job.clientId ?? store.get().client?.id ?? null,
    scheduled_date: job.scheduled_date?.split('T')[0] || null,
  };
}

/** Whether a move would leave the visit called off, so that nobody comes on the new day. */
const staysOffTheRun = ({ status, invoice_id, payment_status }: Job): boolean =>
  status === 'washed_out' || (status === 'skipped' && (!!invoice_id || isMoneyCommitted(payment_status)));

async function askScope(job: Job, date: string, hasNewTime: boolean): Promise<RecurringDateScope> {
  const moves = job.scheduled_date !== date || hasNewTime;
  if (!job.frequency || !job.scheduled_date || !moves) return 'this_one';
  // `true` says that the move also undoes a skip: a skipped visit can still move with its series.
  if (job.scheduled_date !== date) return askMoveScope(job, true);
  return promptRecurringDateScope({ seasonal: !!job.seasonal_plan_id });
}

/** Sets the visit to pending, with the owner's changes. */
function openVisit(job: Job, state: WizardState, isForAll: boolean): JobUpdate {
  const minutes = requiredJobLength(state.duration);
  const length = isForAll ? minutes : rescheduledVisitLength(job.duration_minutes, minutes);
  const lead = state.assignedTo === job.assigned_to ? null : state.assignedTo;
  return {
    status: 'pending',
    ...(length !== job.duration_minutes && { duration_minutes: length }),
    notes: state.notes.trim() || null,
    ...CLIENT_NOT_TOLD,
    ...cadence(job, state),
    ...(job.status === 'skipped' && { skip_reason: null, started_at: null, completed_at: null }),
    ...(lead && { assigned_to: lead }),
    ...(lead && lead === job.helper_id && { helper_id: null }),
  };
}

/** The series' rhythm and end, only if the owner has changed them: another phone may have ended the series since. */
function cadence(job: Job, { frequency, endCondition }: WizardState): JobUpdate {
  const stored = cadenceFieldsForVisitUpdate(job, job.frequency, endConditionFromJob(job));
  const chosen = cadenceFieldsForVisitUpdate(job, frequency, endCondition);
  return isSameJson(chosen, stored) ? {} : chosen;
}

type Saved = Pick<Rescheduled, 'reanchor'> | 'queued';

async function moveToDay({ job, businessId, date, isForAll, updates }: Change): Promise<Saved> {
  const scope = isForAll ? 'all_following' : 'this_one';
  const moved = await withAuthRetry(() => moveJob({ job, toDate: date, updates, scope, businessId }));
  if (!moved.dateSaved) throw new BookingError(moved.refusedReason ?? t('phase3.bookingChanged'));
  if (moved.queuedOffline) return 'queued';
  // If the series was refused, the user has already been told.
  const isSeriesSeenTo = moved.seriesReanchored || moved.seriesQueued || moved.seriesRefused;
  if (isForAll && !isSeriesSeenTo) longToast(t('quickAdd.futureVisitsUnchanged'));
  return {};
}

async function changeOnDay(change: Change): Promise<Saved> {
  const { job, date, isForAll, updates } = change;
  if (isForAll && job.status === 'completed') throw new BookingError(t('phase3.followingUnavailable'));
  if (isForAll && (await billingSeasonForJob(job))) return changeSeason(change);

  const reanchor = isForAll ? seriesIntent(change) : undefined;
  // The crew may have worked on the visit since the owner's list was loaded.
  const moveGuard = {
    originalDate: job.scheduled_date ?? date,
    paymentStatus: job.payment_status,
    invoiceId: job.invoice_id,
  };
  const written = await writeJob({ id: job.id, patch: updates, known: job.updated_at, reanchor, moveGuard });
  if (written === 'refused') throw new BookingError(t('phase3.bookingChanged'));
  return written === 'sent' ? { reanchor } : written;
}

async function changeSeason({ job, date, updates }: Change): Promise<Saved> {
  const move = {
    jobId: job.id,
    originalDate: date,
    newDate: date,
    updates,
    expectedUpdatedAt: job.updated_at,
  };
  const answer = await withAuthRetry(() => moveBillingSeasonVisit(move));
  if (answer.status === 'refused') throw new BookingError(billingSeasonMoveCopy(answer.reason));
  return {};
}

function seriesIntent({ job, businessId, date, time, updates }: Change): ReanchorIntent | undefined {
  if (!job.clientId) return undefined;
  const { frequency = job.frequency } = updates;
  return {
    businessId,
    jobId: job.id,
    clientId: job.clientId,
    serviceType: job.service_type,
    price: job.price,
    durationMinutes: job.duration_minutes,
    frequency,
    newDate: date,
    originalDate: date,
    // This visit may be on another weekday than its series. A new time must not move the other visits to that weekday.
    keepsRhythm: frequency === job.frequency,
    inheritTemplate: true,
    changed: changedColumns(job, updates),
    expectedFixedStartTime: time,
  };
}

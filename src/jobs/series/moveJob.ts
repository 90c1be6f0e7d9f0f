import { crewOf } from '@/bulk/crewOf';
import { getClient } from '@/core/backend/state';
import { getCachedBusinessId } from '@/core/identity';
import { dataOf, isOfflineFailure } from '@/core/net';
import { changeCachedJobs, getCachedJobs } from '@/core/offline/caches';
import { updateJobOffline } from '@/core/offline/writers';
import { t, tPlural } from '@/i18n/messages';
import { notifyCrewI18n } from '@/messaging/notices';
import { billingSeasonForJob } from '@/seasonal/billingSeason';
import { toRow } from '../cachedJobs';
import { normalizeFrequency } from '../frequencies';
import { isMoneyCommitted, type Job, type JobUpdate } from '../job';
import type { MoveJobResult, ReanchorIntent, RecurringDateScope } from '../types';
import { promptRecurringDateScope, reanchorSeries } from './reanchor';
import { billingSeasonMoveCopy, moveBillingSeasonVisit } from './seasonMove';

export interface MoveRequest {
  /** As the caller last read it. */
  job: Job;
  toDate: string;
  /** The user is asked when it is missing and the job repeats. */
  scope?: Exclude<RecurringDateScope, 'cancel'>;
  /** Further columns to write along with the day. */
  updates?: JobUpdate;
  businessId?: string;
  /** Who is not told as crew; the business's owner when missing. */
  ownerId?: string;
  /** Tells neither the crew, nor the user how the series fares. */
  quiet?: boolean;
  /** Saves the visit's place in the run of its new day. */
  saveOrder?: () => Promise<unknown>;
}

const NOTHING_DONE: MoveJobResult = {
  dateSaved: false,
  orderSaved: false,
  seriesReanchored: false,
  crewNotified: false,
  queuedOffline: false,
  seriesQueued: false,
  seriesRefused: false,
  canTellClient: false,
};

const refused = (refusedReason: string): MoveJobResult => ({ ...NOTHING_DONE, refusedReason });
const changedElsewhere = () => refused(t('phase3.bookingChanged'));

/** Moves a visit to another day, and the rest of its series with it if that is wanted. */
export async function moveJob(request: MoveRequest): Promise<MoveJobResult> {
  const { job, toDate, saveOrder, quiet = false } = request;
  const businessId = request.businessId || getCachedBusinessId();
  if (!businessId) return refused('missing_business');

  const isNewDay = job.scheduled_date !== toDate;
  const scope =
    request.scope ??
    (isNewDay && job.frequency
      ? await promptRecurringDateScope({ seasonal: !!job.seasonal_plan_id })
      : 'this_one');
  if (scope === 'cancel') return refused('cancelled');

  const hasMoney = !!job.invoice_id || isMoneyCommitted(job.payment_status);
  const reopens = job.status === 'skipped' && request.updates?.status === 'pending' && !hasMoney;
  const isSeriesMove = isNewDay && scope === 'all_following';
  if (isSeriesMove && (hasMoney || (job.status !== 'pending' && !reopens))) {
    return refused(t('phase3.followingUnavailable'));
  }
  const isSeasonMove = isSeriesMove && !!job.seasonal_plan_id && !!(await billingSeasonForJob(job));

  const isLocked = hasMoney || job.status === 'completed';
  const updates: JobUpdate = {
    ...allowedIn(request.updates ?? {}, isLocked, reopens),
    scheduled_date: toDate,
  };
  const storedFrequency = updates.frequency === undefined ? job.frequency : updates.frequency;
  const frequency = normalizeFrequency(storedFrequency);
  if (scope === 'all_following' && storedFrequency && !frequency) return changedElsewhere();

  const move: Move = {
    job,
    businessId,
    updates,
    isForAll: scope === 'all_following',
    isSeasonMove,
    crew: crewOf({ ...job, ...updates }, request.ownerId || businessId),
    series: {
      businessId,
      jobId: job.id,
      clientId: job.clientId ?? '',
      serviceType: updates.service_type ?? job.service_type,
      price: updates.price ?? job.price,
      durationMinutes: updates.duration_minutes ?? job.duration_minutes,
      frequency,
      newDate: toDate,
      originalDate: job.scheduled_date ?? toDate,
      inheritTemplate: !('recurring_items' in updates),
      silent: quiet,
      ...('fixed_start_time' in updates && { expectedFixedStartTime: updates.fixed_start_time }),
    },
  };
  if (isNewDay || Object.keys(request.updates ?? {}).length) {
    const end = await write(move);
    if (end) return end;
  }

  const orderSaved = saveOrder
    ? await saveOrder().then(
        () => true,
        () => false,
      )
    : !isNewDay || 'sort_order' in updates;
  const follows = isSeriesMove && !isSeasonMove && job.clientId ? await reanchorSeries(move.series) : null;
  const told = isNewDay && !quiet ? move.crew : [];
  for (const memberId of told) tellOfMove(memberId);
  return {
    ...NOTHING_DONE,
    dateSaved: true,
    orderSaved,
    seriesReanchored: isSeasonMove || follows === 'done',
    seriesQueued: follows === 'queued',
    seriesRefused: follows === 'refused',
    crewNotified: told.length > 0,
    canTellClient: isNewDay && job.status === 'pending',
  };
}

const NEVER = ['payment_status', 'paid_at', 'invoice_id', 'updated_at', 'scheduled_date'];
/** Of a visit that is done, billed or paid. */
const WHEN_LOCKED = ['sort_order', 'fixed_start_time', 'start_time'];
const WHEN_REOPENED = ['status', 'completed_at'];

const allowedIn = (updates: JobUpdate, isLocked: boolean, reopens: boolean): JobUpdate =>
  Object.fromEntries(
    Object.entries(updates).filter(
      ([column, value]) =>
        value !== undefined &&
        !NEVER.includes(column) &&
        (!isLocked || WHEN_LOCKED.includes(column)) &&
        (reopens || !WHEN_REOPENED.includes(column)),
    ),
  );

interface Move {
  job: Job;
  businessId: string;
  updates: JobUpdate;
  isForAll: boolean;
  /** The server moves the later visits along. */
  isSeasonMove: boolean;
  crew: string[];
  series: ReanchorIntent;
}

/** Writes the move, if the visit is still as the user saw it. Answers a result when nothing is left to do. */
async function write(move: Move): Promise<MoveJobResult | null> {
  const { job, updates, crew, series, isForAll, isSeasonMove } = move;
  let writtenAt: string | undefined;
  try {
    const visit = await readVisit(move);
    if (!visit || !isAsSeen(visit, job)) return changedElsewhere();
    const hasMoney = visit.invoice_id || visit.paid_at || visit.stripe_payment_intent_id;
    if (isForAll && (hasMoney || isMoneyCommitted(visit.payment_status))) {
      return refused(t('phase3.followingUnavailable'));
    }
    if (isSeasonMove) {
      const { originalDate, newDate } = series;
      const answer = await moveBillingSeasonVisit({
        jobId: job.id,
        originalDate,
        newDate,
        updates,
        expectedUpdatedAt: job.updated_at,
      });
      return answer.status === 'refused' ? refused(billingSeasonMoveCopy(answer.reason)) : null;
    }
    // The phone's clock may be slow, and a version has to be later than the one before.
    writtenAt = new Date(Math.max(Date.now(), Date.parse(visit.updated_at) + 1)).toISOString();
    return (await update(move, visit, writtenAt)) ? null : changedElsewhere();
  } catch (failure) {
    if (isSeasonMove || !isOfflineFailure(failure)) throw failure;
    if (!job.updated_at) return changedElsewhere();
    if (!crew.length) return moveOffline(move, writtenAt);
    // The crew must hear of it, which a waiting change can't see to. But it may have arrived.
    const visit = writtenAt && (await readVisit(move).catch(() => null));
    const hasArrived = visit && Date.parse(visit.updated_at) === Date.parse(writtenAt!);
    return hasArrived ? null : refused(t('phase3.crewMoveOnlineRequired'));
  }
}

const readVisit = ({ job, businessId }: Move) =>
  dataOf(
    getClient()
      .from('jobs')
      .select(
        `scheduled_date, updated_at, seasonal_plan_id, archived, status, payment_status, invoice_id, paid_at,
        stripe_payment_intent_id`,
      )
      .eq('id', job.id)
      .eq('user_id', businessId)
      .maybeSingle(),
  );

type Visit = NonNullable<Awaited<ReturnType<typeof readVisit>>>;

const isAsSeen = (visit: Visit, job: Job): boolean =>
  !visit.archived &&
  (
    ['updated_at', 'scheduled_date', 'seasonal_plan_id', 'status', 'invoice_id', 'payment_status'] as const
  ).every((column) => visit[column] === job[column]);

/** Answers whether the visit was still the one that was read. */
async function update({ job, businessId, updates }: Move, visit: Visit, writtenAt: string): Promise<boolean> {
  let call = getClient()
    .from('jobs')
    .update({ ...updates, updated_at: writtenAt })
    .eq('id', job.id)
    .eq('user_id', businessId)
    .eq('updated_at', visit.updated_at)
    .eq('payment_status', visit.payment_status);
  for (const column of ['scheduled_date', 'invoice_id', 'paid_at', 'stripe_payment_intent_id'] as const) {
    const value = visit[column];
    call = value === null ? call.is(column, null) : call.eq(column, value);
  }
  return (await dataOf(call.select('id'))).length > 0;
}

async function moveOffline(
  { job, updates, isForAll, series }: Move,
  writtenAt?: string,
): Promise<MoveJobResult> {
  if (!(await getCachedJobs()).some(({ id }) => id === job.id)) {
    await changeCachedJobs((jobs) => [...jobs, toRow(job)]);
  }
  const followingSeries = isForAll && job.clientId ? series : undefined;
  await updateJobOffline(job.id, updates, job.updated_at, followingSeries, {
    originalDate: series.originalDate,
    paymentStatus: job.payment_status,
    invoiceId: job.invoice_id,
    writtenAt,
  });
  return { ...NOTHING_DONE, dateSaved: true, queuedOffline: true, seriesQueued: !!followingSeries };
}

const tellOfMove = (memberId: string): void =>
  notifyCrewI18n(
    memberId,
    {
      titleKey: 'calendar.scheduleUpdateTitle',
      bodyKey: 'calendar.jobsMovedNotify',
      params: { count: 1 },
      fallbackTitle: t('calendar.scheduleUpdateTitle'),
      fallbackBody: tPlural('calendar.jobsMovedNotify', 1),
    },
    { screen: 'OperatorHome' },
  );

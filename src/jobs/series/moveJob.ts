import { crewOf } from '../crewOf';
import { getClient } from '@/core/backend/state';
import { getCachedBusinessId } from '@/core/identity';
import { dataOf, isOfflineFailure } from '@/core/net';
import { t, tPlural } from '@/i18n/messages';
import { notifyCrewI18n } from '@/core/notices';
import { billingSeasonForJob } from './billingSeason';
import { normalizeFrequency } from '../frequencies';
import { changedColumns, isMoneyCommitted, type Job, type JobUpdate, nextVersion } from '../job';
import type { MoveJobResult, ReanchorIntent, RecurringDateScope } from '../types';
import { addToCopy, versionAfterOwnWrites } from '../writes/phoneCopy';
import type { AddConditions } from '../writes/writeData';
import { writeJob } from '../writes/writeJob';
import { NotSentError, sendWaitingTaps, updateJobsOnline } from '../writes/writeOnline';
import { askMoveScope, canMoveSeries, hasInvoiceOrPayment } from './moveScope';
import { reanchorSeries } from './reanchor';
import { billingSeasonMoveCopy, moveBillingSeasonVisit } from './seasonMove';

export interface MoveRequest {
  /** As the caller last read it. */
  job: Job;
  toDate: string;
  /** If missing, the user chooses the scope for a job that repeats. */
  scope?: Exclude<RecurringDateScope, 'cancel'>;
  /** Further columns to write along with the day. */
  updates?: JobUpdate;
  lines?: ReanchorIntent['lines'];
  businessId?: string;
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
  const { job, toDate, saveOrder } = request;
  const businessId = request.businessId || getCachedBusinessId();
  if (!businessId) return refused('missing_business');

  const isNewDay = job.scheduled_date !== toDate;
  const hasMoney = hasInvoiceOrPayment(job);
  const reopens = job.status === 'skipped' && request.updates?.status === 'pending' && !hasMoney;
  const scope = request.scope ?? (isNewDay && job.frequency ? await askMoveScope(job, reopens) : 'this_one');
  if (scope === 'cancel') return refused('cancelled');

  const isSeriesMove = isNewDay && scope === 'all_following';
  if (isSeriesMove && !canMoveSeries(job, reopens)) {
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
    crew: crewOf({ ...job, ...updates }, businessId),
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
      changed: changedColumns(job, updates),
      lines: request.lines,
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
  const told = isNewDay ? move.crew : [];
  for (const memberId of told) tellMemberOfMove(memberId);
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
/** Once a visit is done, billed or paid, a move can only change its day and these columns. */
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
  /** Whether all following visits of a billed season move. The server then moves them itself. */
  isSeasonMove: boolean;
  crew: string[];
  series: ReanchorIntent;
}

/** The visit can't be moved, or has changed since the user saw it. The message is for the user. */
class MoveRefused extends Error {}

/**
 * Writes the move, if the visit is still as the user saw it. Returns null if the move was saved. If the move was queued
 * or refused, returns the result for the caller of `moveJob`.
 */
async function write(move: Move): Promise<MoveJobResult | null> {
  const { job, crew, isSeasonMove } = move;
  if (!job.updated_at) return changedElsewhere();
  await addToCopy([job]);
  try {
    if (isSeasonMove) return await moveSeason(move);
    return await (crew.length ? moveWithCrew(move) : moveOrQueue(move));
  } catch (failure) {
    if (failure instanceof MoveRefused) return refused(failure.message);
    throw failure;
  }
}

async function moveOrQueue(move: Move): Promise<MoveJobResult | null> {
  const { job, updates, series, isForAll } = move;
  const reanchor = isForAll && job.clientId ? series : undefined;
  const moveGuard = {
    originalDate: series.originalDate,
    paymentStatus: job.payment_status,
    invoiceId: job.invoice_id,
  };
  let visit: Visit;
  const written = await writeJob(
    { id: job.id, patch: updates, known: job.updated_at, reanchor, moveGuard },
    {
      check: async (version) => (visit = await fetchMovable(move, version)),
      onlyIf: (update) => isStill(visit)(update),
    },
  );
  if (written === 'sent') return null;
  if (written === 'refused') return changedElsewhere();
  return { ...NOTHING_DONE, dateSaved: true, queuedOffline: true, seriesQueued: !!reanchor };
}

/** Moves a visit with a crew, but doesn't queue the move: when a queued change is sent later, nobody tells the crew. */
async function moveWithCrew(move: Move): Promise<MoveJobResult | null> {
  let writtenAt: string | undefined;
  try {
    const visit = await fetchWithOwnChanges(move);
    writtenAt = nextVersion(visit.updated_at);
    const moved = await updateJobsOnline(
      [visit.id],
      { ...move.updates, updated_at: writtenAt },
      isStill(visit),
    );
    return moved.length ? null : changedElsewhere();
  } catch (failure) {
    if (failure instanceof MoveRefused || !isOfflineFailure(failure)) throw failure;
    // The move may have been saved, though its answer got lost.
    const visit = writtenAt && (await fetchVisit(move).catch(() => null));
    const hasArrived = visit && Date.parse(visit.updated_at) === Date.parse(writtenAt!);
    return hasArrived ? null : refused(t('phase3.crewMoveOnlineRequired'));
  }
}

async function moveSeason(move: Move): Promise<MoveJobResult | null> {
  const { originalDate, newDate } = move.series;
  const visit = await fetchWithOwnChanges(move).catch((failure: unknown) => {
    throw isOfflineFailure(failure) ? new MoveRefused(t('seasonals.ongoingOnlineRequired')) : failure;
  });
  const answer = await moveBillingSeasonVisit({
    jobId: visit.id,
    originalDate,
    newDate,
    updates: move.updates,
    expectedUpdatedAt: visit.updated_at,
  });
  return answer.status === 'refused' ? refused(billingSeasonMoveCopy(answer.reason)) : null;
}

async function fetchWithOwnChanges(move: Move): Promise<Visit> {
  const { id, updated_at } = move.job;
  if (!(await sendWaitingTaps([id]))) throw new NotSentError();
  return fetchMovable(move, await versionAfterOwnWrites(id, updated_at));
}

/** `version` is the visit's version that the user saw, or a newer one from the user's own changes. */
async function fetchMovable(move: Move, version: string | null): Promise<Visit> {
  const visit = await fetchVisit(move);
  if (!visit || !isAsSeen(visit, { ...move.job, updated_at: version })) {
    throw new MoveRefused(t('phase3.bookingChanged'));
  }
  const hasMoney = visit.invoice_id || visit.paid_at || visit.stripe_payment_intent_id;
  if (move.isForAll && (hasMoney || isMoneyCommitted(visit.payment_status))) {
    throw new MoveRefused(t('phase3.followingUnavailable'));
  }
  return visit;
}

const fetchVisit = ({ job, businessId }: Move) =>
  dataOf(
    getClient()
      .from('jobs')
      .select(
        `id, scheduled_date, updated_at, seasonal_plan_id, archived, status, payment_status, invoice_id, paid_at,
        stripe_payment_intent_id`,
      )
      .eq('id', job.id)
      .eq('user_id', businessId)
      .maybeSingle(),
  );

type Visit = NonNullable<Awaited<ReturnType<typeof fetchVisit>>>;

const isAsSeen = (visit: Visit, job: Job): boolean =>
  !visit.archived &&
  (
    ['updated_at', 'scheduled_date', 'seasonal_plan_id', 'status', 'invoice_id', 'payment_status'] as const
  ).every((column) => visit[column] === job[column]);

const AS_READ = [
  'updated_at',
  'payment_status',
  'scheduled_date',
  'invoice_id',
  'paid_at',
  'stripe_payment_intent_id',
] as const;

/** Limits an update to the visit as it was read. If it has changed since, nothing is written. */
const isStill =
  (visit: Visit): AddConditions =>
  (update) =>
    AS_READ.reduce(
      (narrowed, column) => narrowed.filter(column, visit[column] === null ? 'is' : 'eq', visit[column]),
      update,
    );

export const tellMemberOfMove = (memberId: string, count = 1): void =>
  notifyCrewI18n(
    memberId,
    {
      titleKey: 'calendar.scheduleUpdateTitle',
      bodyKey: 'calendar.jobsMovedNotify',
      params: { count },
      fallbackTitle: t('calendar.scheduleUpdateTitle'),
      fallbackBody: tPlural('calendar.jobsMovedNotify', count),
    },
    { screen: 'OperatorHome' },
  );

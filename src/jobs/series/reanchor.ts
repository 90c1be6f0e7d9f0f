import { longToast } from '@/core/dialogs';
import { getClient } from '@/core/backend/state';
import { getCachedUserId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { DataError, dataOf } from '@/core/net';
import { getCachedClients } from '@/core/offline/caches';
import { canWait } from '@/core/offline/canWait';
import { changeKeptList, readKeptList } from '@/core/offline/keptList';
import { tellReplayed } from '@/core/offline/replay';
import { mergeSeriesChanges } from '@/core/offline/steps';
import { t, tPlural } from '@/i18n/messages';
import { exclusively } from '@/platform/lock';
import { parseFixedTime } from '@/core/clock';
import { normalizeFrequency } from '../frequencies';
import type { ReanchorIntent } from '../types';
import { withClientsRepeatingJobs } from '../writes/phoneCopy';
import { sendQueueFor } from '../writes/waiting';
import { generateNextJob, SweepRefusedError, sweepFutureJobs } from './laterVisits';

// The server books the later visits of a series. To change a visit and all that follow, the app usually writes that one
// visit, and then asks the server to change the others. A request that can't be sent waits on the phone.

const CHECK_MS = 8000;

const KEY = '@pending_reanchors';
const KEPT_MS = 72 * 60 * 60 * 1000;

/** `userId`: the member who made the change. */
type PendingReanchor = ReanchorIntent & { queuedAt: number; intentId: string; userId?: string | null };

/** Requests older than `KEPT_MS` aren't carried out, but stay in the list until the app has told their members. */
const readKept = () => readKeptList<PendingReanchor>(KEY);

const isTimely = ({ queuedAt }: PendingReanchor): boolean => queuedAt > Date.now() - KEPT_MS;

const readPending = async (): Promise<PendingReanchor[]> => (await readKept()).filter(isTimely);

const isOwn = ({ userId }: PendingReanchor): boolean => !userId || userId === getCachedUserId();

export const getOwnReanchors = async (): Promise<PendingReanchor[]> => (await readPending()).filter(isOwn);

const changePending = (change: (kept: PendingReanchor[]) => PendingReanchor[]) => changeKeptList(KEY, change);

/** Stores the request until it is carried out, and merges an earlier one for the same visit into it. */
async function keep(intent: ReanchorIntent): Promise<PendingReanchor> {
  const queuedAt = Date.now();
  const request = {
    ...intent,
    queuedAt,
    intentId: `${queuedAt}-${Math.random()}`,
    userId: getCachedUserId(),
  };
  await changePending((pending) => {
    const isEarlier = (other: PendingReanchor) =>
      other.businessId === intent.businessId && other.jobId === intent.jobId && isTimely(other);
    for (const earlier of pending.filter(isEarlier)) {
      // A request changes the visits after its `originalDate`. The earlier request may not have been carried out yet,
      // so the new one takes the earlier of the two dates.
      if (earlier.originalDate < request.originalDate) request.originalDate = earlier.originalDate;
      request.keepsRhythm &&= earlier.keepsRhythm;
      Object.assign(request, mergeSeriesChanges(earlier, request));
    }
    return [...pending.filter((other) => !isEarlier(other)), request];
  });
  return request;
}

export const queueReanchor = async (intent: ReanchorIntent): Promise<string> => (await keep(intent)).intentId;

export const dropReanchor = (intentId: string): Promise<void> =>
  changePending((pending) => pending.filter((other) => other.intentId !== intentId));

/** One request at a time for a visit. Otherwise a stored request could be sent again while it is on its way. */
const inTurn = <T>({ jobId }: ReanchorIntent, task: () => Promise<T>): Promise<T> =>
  exclusively(`${KEY} ${jobId}`, task);

/**
 * Updates the later visits after one has moved or changed. "queued": this is tried again later. Throws only if the
 * request can't be stored.
 */
export async function reanchorSeries(intent: ReanchorIntent): Promise<'done' | 'queued' | 'refused'> {
  await sendChangesOfSeries(intent.jobId);
  return reanchorNow(intent);
}

/** `reanchorSeries` for a caller that has already called `sendChangesOfSeries` for many visits at once. */
export async function reanchorNow(intent: ReanchorIntent): Promise<'done' | 'queued' | 'refused'> {
  // Stored before it is sent, as the app may be killed in between.
  const kept = await keep(intent).catch(() => null);
  const outcome = await inTurn(intent, async () => {
    const reached = await tryToFollow(kept ?? intent);
    if (reached !== 'queued') await forget(kept);
    return reached;
  });
  if (outcome === 'queued' && !kept) await keep(intent);
  if (outcome !== 'done' && !intent.silent) {
    longToast(t(outcome === 'queued' ? 'quickAdd.seriesMovePending' : 'quickAdd.futureVisitsUnchanged'));
  }
  return outcome;
}

/** Sends the waiting changes of these visits and their series. Call this before the later visits are updated. */
export const sendChangesOfSeries = async (...jobIds: string[]) =>
  sendQueueFor(await withClientsRepeatingJobs(...jobIds));

/** If this fails, the request is sent a second time, which changes nothing. */
async function forget(kept: PendingReanchor | null): Promise<void> {
  if (kept) await dropReanchor(kept.intentId).catch(() => {});
}

async function tryToFollow(intent: ReanchorIntent): Promise<'done' | 'queued' | 'refused'> {
  try {
    const visit = await fetchVisit(intent);
    const isChecked = intent.expectedFixedStartTime !== undefined;
    if (!visit || (isChecked && !isAsIntended(visit, intent))) return 'refused';
    await follow(fromItsDay(intent, visit));
    return 'done';
  } catch (failure) {
    const isRefusal =
      failure instanceof SweepRefusedError || /seasonal_chain_incomplete/.test((failure as Error).message);
    return isRefusal ? 'refused' : 'queued';
  }
}

async function follow(intent: ReanchorIntent): Promise<void> {
  const { businessId, jobId: id, clientId, frequency, newDate, keepsRhythm, changed, lines } = intent;
  const inherits = intent.inheritTemplate !== false;
  await sweepFutureJobs(id, intent.originalDate, !keepsRhythm, inherits, changed, lines);
  await generateNextJob(businessId, { id, clientId, frequency }, keepsRhythm ? undefined : newDate);
}

/**
 * Copies what has changed in this visit to the later ones, which keep their days. "queued": this happens once there is
 * a network. Throws if the server refuses.
 */
export async function copyToLaterVisits(intent: ReanchorIntent): Promise<'done' | 'queued'> {
  await sendChangesOfSeries(intent.jobId);
  const renewal = { ...intent, keepsRhythm: true };
  const kept = await keep(renewal).catch(() => null);
  const request = kept ?? renewal;
  return inTurn(intent, async () => {
    try {
      await follow(request);
    } catch (failure) {
      const isRefusal =
        failure instanceof SweepRefusedError || (failure instanceof DataError && !!failure.code);
      if (kept && !isRefusal) return 'queued';
      // If `keepsRhythm` is false, the request includes an earlier move or a new frequency. Keep the request then, as
      // the series still has to follow that change.
      if (request.keepsRhythm) await forget(kept);
      throw failure;
    }
    await forget(kept);
    return 'done';
  });
}

const fetchVisit = ({ jobId, businessId }: ReanchorIntent) =>
  dataOf(
    getClient()
      .from('jobs')
      .select(
        'status, archived, scheduled_date, frequency, client_id, service_type, seasonal_plan_id, fixed_start_time',
      )
      .eq('id', jobId)
      .eq('user_id', businessId)
      .maybeSingle(),
    CHECK_MS,
  );

type Visit = NonNullable<Awaited<ReturnType<typeof fetchVisit>>>;

/** Whether the request changes this column. Other members may have changed the rest of the visit meanwhile. */
const isToChange = ({ changed }: ReanchorIntent, column: string): boolean =>
  !changed || changed.includes(column);

function hasStart({ fixed_start_time }: Visit, intent: ReanchorIntent): boolean {
  const expected = intent.expectedFixedStartTime;
  if (expected === undefined || !isToChange(intent, 'fixed_start_time')) return true;
  if (expected === null) return fixed_start_time === null;
  const minute = parseFixedTime(expected);
  return minute !== null && minute === parseFixedTime(fixed_start_time);
}

function isAsIntended(visit: Visit, intent: ReanchorIntent): boolean {
  // An unknown frequency becomes "unknown", which matches no request. If it became null, it would match a request for a
  // job that no longer repeats.
  const frequency = visit.frequency ? (normalizeFrequency(visit.frequency) ?? 'unknown') : null;
  return (
    hasStart(visit, intent) &&
    (!isToChange(intent, 'scheduled_date') || visit.scheduled_date === intent.newDate) &&
    visit.client_id === intent.clientId &&
    (!isToChange(intent, 'frequency') || frequency === intent.frequency) &&
    // A visit without a service always matches: the app shows it with a general name, such as "Service", and the
    // request has that name.
    (!isToChange(intent, 'service_type') || !visit.service_type || visit.service_type === intent.serviceType)
  );
}

/**
 * A request changes the visits after `originalDate`. If the request doesn't move its own visit, `originalDate` becomes
 * that visit's day on the server, as somebody else may have moved the visit since.
 */
const fromItsDay = <Request extends ReanchorIntent>(intent: Request, visit: Visit): Request =>
  isToChange(intent, 'scheduled_date') || !visit.scheduled_date
    ? intent
    : { ...intent, originalDate: visit.scheduled_date, keepsRhythm: true };

let isDraining = false;

/** Carries out the requests that wait for this business. Those that can't be sent stay. */
export async function drainPendingReanchors(businessId: string): Promise<void> {
  if (!businessId || isDraining) return;
  isDraining = true;
  try {
    const kept = (await exclusively(KEY, readKept)).filter((other) => other.businessId === businessId);
    let hasFollowed = false;
    for (const intent of kept.filter(isTimely)) {
      if ((await inTurn(intent, () => carryOut(intent))) === 'followed') hasFollowed = true;
    }
    // The replay that sent the visit itself has told the screens too early: the later visits hadn't changed yet.
    if (hasFollowed) tellReplayed();
    // These requests are too old: the client may have agreed to something else since.
    await giveUp(
      kept.filter((intent) => !isTimely(intent)),
      'alerts.seriesChangeLate',
    );
  } finally {
    isDraining = false;
  }
}

/** Drops the signed-in member's requests, and tells them that the later visits stay as they are. */
async function giveUp(
  requests: PendingReanchor[],
  why: 'alerts.seriesChangeLate' | 'alerts.syncConflict',
): Promise<void> {
  const own = requests.filter(isOwn);
  if (!own.length) return;
  await changePending((kept) =>
    kept.filter(({ intentId }) => !own.some((intent) => intent.intentId === intentId)),
  );
  if (why === 'alerts.syncConflict') {
    for (const { intentId } of own) logger.logEvent('sync_action_conflict', { actionId: intentId });
  }
  const clientIds = own.map(({ clientId }) => clientId);
  const clients = (await getCachedClients()).filter(({ id }) => clientIds.includes(id));
  const names = clients.flatMap(({ name }) => name ?? []).join(', ') || t('dayClosure.unknown');
  longToast(tPlural(why, own.length, { clients: names }), 'error');
}

/**
 * Returns other visits whose waiting changes must be copied to the series before this visit's `columns` change. If they
 * were copied afterwards, they would overwrite this visit's new values.
 */
async function visitsToFollowFirst(
  pending: PendingReanchor[],
  id: string,
  columns: string[],
): Promise<string[]> {
  const others = pending.filter(
    ({ jobId, changed = [], keepsRhythm }) =>
      jobId !== id &&
      columns.some(
        (column) =>
          // Once a visit is done, changes of its series are no longer copied to it. So before its status changes, all
          // waiting changes of the series must be copied.
          column === 'status' || changed.includes(column) || (column === 'scheduled_date' && !keepsRhythm),
      ),
  );
  const series = others.length ? await withClientsRepeatingJobs(id) : [];
  return others.map(({ jobId }) => jobId).filter((jobId) => series.includes(jobId));
}

/** Whether changes of other visits must be copied to the series before this visit gets new values in `columns`. */
export async function isSeriesBehind(id: string, columns: string[]): Promise<boolean> {
  const pending = await exclusively(KEY, readPending).catch(() => []);
  return (await visitsToFollowFirst(pending, id, columns)).length > 0;
}

/**
 * Carries out the waiting requests for these visits. Call this before the visits change again: once a visit is done or
 * moved again, its series can't follow it. Also carries out requests for other visits of the series that would
 * overwrite `columns`. Returns the visits for which a request couldn't be sent.
 */
export async function finishPendingReanchors(jobIds: string[], columns: string[] = []): Promise<string[]> {
  const pending = await exclusively(KEY, readPending).catch(() => []);
  if (!pending.length) return [];
  const awaited = new Map<string, string[]>();
  for (const id of jobIds) awaited.set(id, [id, ...(await visitsToFollowFirst(pending, id, columns))]);
  const first = [...awaited.values()].flat();
  const unreached: string[] = [];
  for (const intent of pending.filter(({ jobId }) => first.includes(jobId))) {
    if ((await inTurn(intent, () => carryOut(intent))) === 'unreached') unreached.push(intent.jobId);
  }
  return jobIds.filter((id) => awaited.get(id)!.some((visit) => unreached.includes(visit)));
}

async function carryOut(intent: PendingReanchor): Promise<'followed' | 'unreached' | void> {
  const { intentId } = intent;
  const pending = await exclusively(KEY, readPending);
  // Done meanwhile, or replaced by a later request.
  if (!pending.some((other) => other.intentId === intentId)) return;
  try {
    const visit = await fetchVisit(intent);
    // Visits are never deleted, so the signed-in member just can't see this one now.
    if (!visit) return;
    const isSeasonMove = visit.seasonal_plan_id && !intent.keepsRhythm;
    if (isSeasonMove || !isAsIntended(visit, intent)) {
      return await giveUp([intent], 'alerts.syncConflict');
    }
    await follow(fromItsDay(intent, visit));
  } catch (failure) {
    if (canWait(failure)) return 'unreached';
    const isRefusal =
      failure instanceof SweepRefusedError ||
      /seasonal_chain_incomplete|seasonal_visit_delete_refused/.test((failure as Error).message);
    return isRefusal ? giveUp([intent], 'alerts.syncConflict') : undefined;
  }
  await dropReanchor(intentId);
  return 'followed';
}

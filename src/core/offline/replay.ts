import { longToast } from '@/core/dialogs';
import { getClient, getClientRegion, type BackendClient } from '@/core/backend/state';
import { getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { StatusTracker } from '@/core/logging/status';
import { type DataError, isNetReachable, withTimeout } from '@/core/net';
import { t, tPlural } from '@/i18n/messages';
import { exclusively } from '@/platform/lock';
import { network } from '@/platform/network';
import { createListeners } from '../store';
import { type CachedJob, getDataCacheEpoch, readStoredRows } from './caches';
import { canWait } from './canWait';
import {
  changesWork,
  withOfflineDataLock,
  isRefusedCreate,
  type QueuedAction,
  readQueue,
  saveQueue,
} from './queue';
import { replayTimeEntryAction } from './replayHours';
import { replayClientAction } from './replayClients';
import { replayJobAction } from './replayJobs';
import { createSender, FollowUpFailed, readSession, SESSION_CALL_MS, type Sender, type Sent } from './sender';
import { isRepeatedByDone, type Outcome, rebaseWaiting, settle } from './settle';
import { replaySteps } from './steps';

const LEAST_LIFE_SECONDS = 60;
const MOST_ATTEMPTS = 3;
/** How long a stuck change holds up the later ones although the network works. */
const LONGEST_HOLD_MS = 10 * 60 * 1000;
/**
 * For how long the outcomes of sent changes are collected before they are stored. If the app is killed before that,
 * these changes are sent again, and can undo what others did meanwhile.
 */
const SETTLE_AFTER_MS = 1000;
/** Until this date, changes were queued without their member. */
const OWNERLESS_UNTIL = '2026-06-01T00:00:00.000Z';

const REPLAY_LOCK = 'tavrel offline replay';

let isRunning = false;
const listeners = createListeners();

/** Tells screens when waiting changes were sent or dropped. Returns the function that unsubscribes. */
export const onReplayed = listeners.subscribe;

/** Call this when waiting changes that aren't in the queue are saved, such as the owner's settings. */
export const tellReplayed = listeners.notify;

/** Resolves when no replay is running any more, in any tab. */
export const whenReplayIdle = (): Promise<void> => exclusively(REPLAY_LOCK, async () => {});

/**
 * Sends the signed-in member's waiting changes in order, and returns how many the backend has accepted. Never throws.
 * Does nothing while another call runs.
 */
export async function syncOfflineActions(): Promise<number> {
  if (isRunning) return 0;
  isRunning = true;
  try {
    if (!isNetReachable(await network.read())) return 0;
    // The app's other tabs send from the same queue.
    return await exclusively(REPLAY_LOCK, run);
  } catch (failure) {
    const { message } = failure as Error;
    console.error('Sync fatal error', failure);
    logger.logError('sync_fatal_error', undefined, message);
    StatusTracker.setStatus('sync', 'error', { extra: { error: message } });
    return 0;
  } finally {
    isRunning = false;
  }
}

async function run(): Promise<number> {
  const client = getClient();
  const userId = (await findUser(client)) ?? getCachedUserId();
  const businessOf = () => getCachedBusinessId() ?? userId;
  const businessId = businessOf();
  const isCached = () => getCachedUserId() === userId && businessOf() === businessId;
  if (!userId || !businessId || !isCached()) return 0;

  const { actions, newIds, refusedIds } = await takeActions(userId, businessId, isCached);
  if (!actions.length) {
    if (isCached()) startFollowUps(businessId);
    return 0;
  }
  const extra = { pending: actions.length };
  StatusTracker.setStatus('sync', 'syncing', { cause: { category: 'system' }, extra });
  console.log(`📡 Syncing ${actions.length} offline actions...`);

  const region = getClientRegion();
  const epoch = getDataCacheEpoch();
  let isOtherSignIn = false;
  const { data } = client.auth.onAuthStateChange((_event, session) => {
    if (session?.user.id !== userId) isOtherSignIn = true;
  });
  const isCurrent = () => !isOtherSignIn && isCached() && getClientRegion() === region;
  const ownsCaches = () => isCached() && getDataCacheEpoch() === epoch;
  const sender = createSender(client, userId, businessId);

  const unsettled: Outcome[] = [];
  /** The job of each conflicting change, by the change's `actionId`. */
  const conflicts = new Map<string, string>();
  const jobsBefore = await readStoredRows<CachedJob>('JOB');
  /** Stuck changes, which some later ones may overtake. */
  const stuck: QueuedAction[] = [];
  /** A stuck start, stop or Done holds up all later changes of the job. A stuck edit holds up only other edits. */
  const isBehind = (action: QueuedAction) =>
    stuck.some((other) => other.entityId === action.entityId && (changesWork(other) || !changesWork(action)));
  /** Changes that no replay has sent yet. */
  const unsent = new Set(newIds);
  let applied = 0;
  let settledAt = Date.now();

  async function store(isOver: boolean): Promise<boolean> {
    const isStored = await settle({
      outcomes: unsettled,
      announced: new Set(isOver ? conflicts.keys() : []),
      unsent: isOver ? unsent : new Set(),
      ownsCaches,
    });
    if (isStored) unsettled.length = 0;
    settledAt = Date.now();
    return isStored;
  }

  /**
   * Whether the outcomes so far must be stored before this change is sent. Otherwise, if the app is killed, earlier
   * changes of the same row are sent again, and undo this one.
   */
  const mustSettleBefore = ({ entityId }: QueuedAction) =>
    unsettled.some(({ action, row }) => action.entityId === entityId || row?.id === entityId) ||
    (unsettled.length > 0 && Date.now() - settledAt >= SETTLE_AFTER_MS);

  async function sendAll(): Promise<void> {
    if (await checkSwitchedOff(sender)) return;
    for (const action of actions) {
      if (!isCurrent()) return;
      const { businessId: itsBusiness = businessId, entityId, payload } = action;
      const builtOn = [entityId, ...Object.values(payload)];
      if (itsBusiness !== businessId || builtOn.some((value) => refusedIds.has(value))) continue;
      if (isBehind(action)) continue;
      if (mustSettleBefore(action) && !(await store(false))) return;
      if (!(await sender.checkSignIn())) isOtherSignIn = true;
      if (!isCurrent()) return;

      unsent.delete(action.actionId);
      const outcome = await send(action, sender);
      if (outcome.result === 'conflict' && isRepeatedByDone(actions, action)) outcome.result = 'over';
      unsettled.push(outcome);
      rebaseWaiting(actions, outcome);
      if (outcome.result === 'conflict') conflicts.set(action.actionId, entityId);
      else if (!outcome.kept) applied += 1;
      if (!outcome.kept) continue;
      if (!outcome.canBeOvertaken && outcome.kept.status !== 'error') return;
      if (outcome.result === 'saved') continue;
      if (outcome.canBeOvertaken) stuck.push(action);
      if (action.op === 'CREATE') refusedIds.add(entityId);
    }
  }

  try {
    await sendAll();
  } finally {
    data.subscription.unsubscribe();
  }
  if (!isCurrent()) {
    // The member with the conflicts has signed out. Their next replay finds the conflicts again, and tells them.
    conflicts.clear();
    await store(true);
    StatusTracker.setStatus('sync', 'idle', { extra: { reason: 'account_changed' } });
    return 0;
  }
  if (conflicts.size) {
    console.warn(`⚠️ ${conflicts.size} offline action(s) conflicted — changes were made on another device`);
    // `jobsBefore` still has the jobs that were given to somebody else: they may have left the cache.
    const jobs = [...jobsBefore, ...(await readStoredRows<CachedJob>('JOB'))];
    const ids = [...conflicts.values()];
    const clients = await replaySteps().clientNamesOfCached(jobs.filter(({ id }) => ids.includes(id)));
    const names = clients.join(', ') || t('dayClosure.unknown');
    longToast(tPlural('alerts.syncConflict', conflicts.size, { clients: names }), 'error');
  }
  await store(true);
  if (applied) console.log(`✅ Synced ${applied} actions.`);
  StatusTracker.setStatus('sync', 'idle', { extra: { processed: applied, conflicts: conflicts.size } });
  startFollowUps(businessId);
  if (applied || conflicts.size) tellReplayed();
  return applied;
}

/** The id of the signed-in user. Refreshes their session if it is about to expire. */
async function findUser(client: BackendClient): Promise<string | undefined> {
  const session = await readSession(client).catch(() => null);
  const secondsLeft = (session?.expires_at ?? 0) - Math.floor(Date.now() / 1000);
  if (session && secondsLeft <= LEAST_LIFE_SECONDS) {
    const refreshed = await withTimeout(client.auth.refreshSession(), SESSION_CALL_MS).catch(() => null);
    return (refreshed?.data.session ?? session).user.id;
  }
  return session?.user.id;
}

/**
 * Asks the backend whether the member is deactivated, as the role on the phone may be outdated. A deactivated member's
 * changes wait: the backend would refuse them.
 */
async function checkSwitchedOff({ client, userId, businessId, checkSignIn, ask }: Sender): Promise<boolean> {
  if (userId === businessId || !(await checkSignIn())) return false;
  return (await ask(client.rpc('get_business_id')).catch(() => businessId)) !== businessId;
}

/** The member's waiting changes, now with `sentAt`, and the new rows that the backend has refused. */
const takeActions = (userId: string, businessId: string, isCached: () => boolean) =>
  withOfflineDataLock(async () => {
    const queue = await readQueue();
    if (!queue.length || !isCached()) return { actions: [], newIds: [], refusedIds: new Set<unknown>() };
    for (const action of queue) {
      if (action.status !== 'queued' || action.userId) continue;
      if (action.createdAt < OWNERLESS_UNTIL) {
        action.userId = userId;
        action.businessId ??= businessId;
      } else {
        Object.assign(action, {
          status: 'error',
          lastError: 'identity_unverified',
        });
      }
    }
    const waiting = queue.filter(({ status }) => status === 'queued');
    const actions = waiting.filter((action) => action.userId === userId);
    const held = waiting.length - actions.length;
    if (held) console.log(`⏸️ Holding ${held} queued action(s) belonging to another user of this device`);

    // Changes that already have `sentAt` were sent before, and may have arrived.
    const fresh = actions.filter((action) => !action.sentAt);
    for (const action of fresh) action.sentAt = new Date().toISOString();
    if (!(await saveQueue(queue))) throw new Error('The offline queue could not be saved');
    const refused = queue.filter((action) => action.userId === userId && isRefusedCreate(action));
    return {
      actions,
      newIds: fresh.map(({ actionId }) => actionId),
      refusedIds: new Set<unknown>(refused.map(({ entityId }) => entityId)),
    };
  });

function startFollowUps(businessId: string): void {
  const { retryPendingPhotos, drainPendingReanchors } = replaySteps();
  retryPendingPhotos().catch(() => {});
  drainPendingReanchors(businessId).catch(() => {});
}

async function send(action: QueuedAction, sender: Sender): Promise<Outcome> {
  const { actionId, entityType, entityId, op } = action;
  try {
    const sent = await senders[entityType](action, sender);
    if (sent.result === 'conflict') {
      logger.logEvent('sync_action_conflict', { actionId });
      const { row = await fetchConflicting(action, sender) } = sent;
      if (row === null) console.warn(`[sync] Entity ${entityId} deleted on server — removing from cache`);
      return { action, result: 'conflict', row };
    }
    logger.logEvent('sync_action_success', { actionId, op, type: entityType });
    return { action, ...sent };
  } catch (failure) {
    return toFailed(action, failure);
  }
}

const senders: Record<QueuedAction['entityType'], (action: QueuedAction, sender: Sender) => Promise<Sent>> = {
  JOB: replayJobAction,
  CLIENT: replayClientAction,
  async TIME_ENTRY(action, sender) {
    await replayTimeEntryAction(action, sender);
    return { result: 'over' };
  },
};

/** The job as others have left it; null when it is gone. */
async function fetchConflicting({ entityId }: QueuedAction, { client, ask }: Sender) {
  try {
    return await ask(client.from('jobs').select('*').eq('id', entityId).maybeSingle());
  } catch (failure) {
    console.warn('[sync] Failed to refresh conflicted entity:', failure);
    return undefined;
  }
}

function toFailed(action: QueuedAction, raised: unknown): Outcome {
  const followUp = raised instanceof FollowUpFailed ? raised : undefined;
  const failure = followUp ? followUp.cause : raised;
  const { message, code, status } = (failure ?? {}) as Partial<DataError>;
  // Leaves out the database's details, which show the refused row.
  const error = JSON.stringify({ message, code, status });
  const { actionId, entityType, entityId, op, createdAt, attempts, payload } = action;
  // Without the fields' values, which may be names, notes or places.
  const about = { actionId, entityType, entityId, op, createdAt, attempts, fields: Object.keys(payload) };
  logger.logError('sync_action_failed', error, JSON.stringify(about));

  const outcome = followUp
    ? { action, result: 'saved' as const, row: followUp.row }
    : { action, result: 'failed' as const };
  const lastError = message || error || 'Unknown error';
  if (followUp?.isOnPhone || canWait(failure)) {
    console.warn(`Action ${actionId} hit a transient failure — will retry (no strike).`);
    // Without a network, all changes wait alike. But if there is an answer, perhaps only this change is stuck: a
    // firewall may block its text.
    const isAnswer = followUp?.isOnPhone || !!code || !message;
    const canBeOvertaken = isAnswer && Date.now() - Date.parse(action.sentAt ?? '') > LONGEST_HOLD_MS;
    return { ...outcome, canBeOvertaken, kept: { lastError } };
  }
  const isLast = attempts + 1 >= MOST_ATTEMPTS;
  if (isLast) console.warn(`Action ${actionId} failed ${MOST_ATTEMPTS} times (hard error). Quarantined.`);
  return {
    ...outcome,
    kept: {
      attempts: attempts + 1,
      lastError,
      status: isLast ? 'error' : 'queued',
      // A change that the backend has refused isn't stored there, so its `sentAt` is removed.
      sentAt: followUp && action.sentAt,
    },
  };
}

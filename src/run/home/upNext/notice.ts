import { getCachedHasOperators, getCachedUserId, isOffice, onAuthCachesCleared } from '@/core/identity';
import { t } from '@/i18n/messages';
import { UP_NEXT_CHANNEL_ID, UP_NEXT_NOTIFICATION_ID } from '@/messaging/push/channels';
import { localNotifications } from '@/platform/notifications';
import type { LocalNotifications } from '@/platform/notifications/types';
import {
  isUpNextEnabled,
  permissionAndAddressOk,
  setUpNextEnabled as storeSwitch,
} from '@/timer/jobEndingNotice';
import { worksAlone, planUpNext, type ShownUpNext, toUpNextCandidate, type UpNextJob } from './plan';

// After a Done, a quiet notice on the phone says where the member's next job is.

export { isUpNextEnabled };

export type UpNextOutcome = 'posted' | 'cleared' | 'skipped' | 'superseded';

export interface UpNextSource {
  /** Called a little later, when the notice is prepared. */
  getJobs: () => readonly UpNextJob[];
  today: string;
  /** What a tap on the notice opens. */
  screen: 'Home' | 'OperatorHome';
}

/** Goes up with each call, so that an older `sync` stops. */
let generation = 0;
let posted: (ShownUpNext & { userId: string }) | null = null;
/** Completed jobs wait here, so that a superseded call loses none. */
let completions: string[] = [];
/** Whether the search for a notice from an earlier start of the app is done. */
let hasLookedForLeftover = false;
let queue: Promise<unknown> = Promise.resolve();

/** Call it when jobs were completed. Never fails. */
export function announceUpNext(
  call: UpNextSource & { completedJobIds: readonly string[] },
): Promise<UpNextOutcome> {
  completions.push(...call.completedJobIds);
  return queueSync(call);
}

/** Call it when today's jobs have changed, to update a shown notice. Never fails. */
export async function refreshUpNext(source: UpNextSource): Promise<UpNextOutcome> {
  return !posted && hasLookedForLeftover && !completions.length ? 'skipped' : queueSync(source);
}

/** Never fails. */
export async function clearUpNext(): Promise<void> {
  generation += 1;
  posted = null;
  completions = [];
  await enqueue(remove);
}

export async function setUpNextEnabled(userId: string, isOn: boolean): Promise<void> {
  await storeSwitch(userId, isOn);
  if (!isOn) await clearUpNext();
}

onAuthCachesCleared(() => void clearUpNext());

function enqueue(task: () => Promise<UpNextOutcome>): Promise<UpNextOutcome> {
  const outcome = queue.then(task).catch(() => 'skipped' as const);
  queue = outcome;
  return outcome;
}

function queueSync(source: UpNextSource): Promise<UpNextOutcome> {
  const mine = ++generation;
  return enqueue(() => sync(source, () => mine !== generation));
}

async function remove(): Promise<'cleared'> {
  posted = null;
  await localNotifications.dismiss(UP_NEXT_NOTIFICATION_ID).catch(() => {});
  return 'cleared';
}

async function sync(source: UpNextSource, isSuperseded: () => boolean): Promise<UpNextOutcome> {
  if (isSuperseded()) return 'superseded';
  const phone = localNotifications;
  const userId = getCachedUserId();
  if (posted && posted.userId !== userId) await remove();
  if (isSuperseded()) return 'superseded';
  if (!userId || isOffice()) return goWithout();

  const isOn = await isUpNextEnabled(userId);
  if (isSuperseded()) return 'superseded';
  if (!isOn) {
    goWithout();
    return posted ? remove() : 'skipped';
  }

  if (!posted && !hasLookedForLeftover) await adoptLeftover(phone, userId);
  if (isSuperseded()) return 'superseded';
  const isPermitted = await permissionAndAddressOk(phone);
  if (isSuperseded()) return 'superseded';
  return isPermitted ? showNextJob(phone, userId, source, isSuperseded) : goWithout();
}

/** Forgets the completed jobs of a user who gets no notice. */
function goWithout(): 'skipped' {
  completions = [];
  hasLookedForLeftover = true;
  return 'skipped';
}

async function adoptLeftover(phone: LocalNotifications, userId: string): Promise<void> {
  const shown = await phone.shownIds().catch((): string[] => []);
  hasLookedForLeftover = true;
  if (shown.includes(UP_NEXT_NOTIFICATION_ID)) posted = { userId, jobId: null, body: null, atMs: 0 };
}

async function showNextJob(
  phone: LocalNotifications,
  userId: string,
  { getJobs, today, screen }: UpNextSource,
  isSuperseded: () => boolean,
): Promise<UpNextOutcome> {
  const jobs = getJobs().map(toUpNextCandidate);
  // If a newer call takes over, the completed jobs are put back for it: `waiting` is the same list as `completions`. If
  // `clearUpNext` has started a new list by then, the jobs are forgotten.
  const waiting = completions;
  const completedJobIds = waiting.splice(0);
  const plan = planUpNext({
    jobs,
    completedJobIds,
    today,
    viewerId: userId,
    isOnePersonRun: screen === 'OperatorHome' || worksAlone(jobs, userId, getCachedHasOperators()),
    posted,
    copy: { title: t('upNext.title'), serviceFallback: t('upNext.fallbackBody') },
    nowMs: Date.now(),
  });
  if (plan.kind === 'none') return 'skipped';
  if (plan.kind === 'dismiss') return remove();

  await phone.ensureQuietChannel(UP_NEXT_CHANNEL_ID, t('upNext.channelName'));
  if (isSuperseded()) {
    waiting.unshift(...completedJobIds);
    return 'superseded';
  }
  const data = { screen, upNextJobId: plan.job.id };
  await phone.post({ id: UP_NEXT_NOTIFICATION_ID, channelId: UP_NEXT_CHANNEL_ID, ...plan.text, data });
  posted = { userId, jobId: plan.job.id, body: plan.text.body, atMs: Date.now() };
  return 'posted';
}

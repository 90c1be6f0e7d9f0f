import { getBusinessToday } from '@/core/businessDay';
import { logger } from '@/core/logging/logger';
import { getDeviceIsoDate } from '@/jobs/job';
import { nowIn } from '@/scheduling/clock';
import { onJobDeparture } from '@/timer/jobEndingNotice';
import { updateAnchorTime } from '../day/anchorTime';
import type { DayStore } from '../day/dayStore';
import type { HomeJob } from '../types';
import { announceUpNext } from '../upNext/notice';
import { completeJobs } from './actionData';
import {
  changeJob,
  inTurn,
  isOnline,
  keepForLater,
  patchCachedJobs,
  sendableNow,
  takeJobStates,
} from './jobWrites';
import { queueNextVisit } from './nextVisit';
import { completeSeasonal } from './seasonalVisit';
import { beginTap } from './tapJournal';
import type { Completion, HomeActions, HomeDay, JobChange } from './types';

const STOPPED: Completion = { outcome: 'stopped' };

type Timed = Partial<Pick<HomeJob, 'scheduled_date' | 'started_at' | 'completed_at'>>;

/** A job of an earlier day is being caught up on: it was done by the end of that working day, unless it began later. */
export function smartCompletedAt({ scheduled_date, started_at, completed_at }: Timed = {}): string {
  if (completed_at) return completed_at;
  const endOfDay = Date.parse(`${scheduled_date}T17:00:00`);
  const isPast = !!scheduled_date && scheduled_date < getDeviceIsoDate();
  const fits = isPast && endOfDay >= (started_at ? Date.parse(started_at) : 0);
  return (fits ? new Date(endOfDay) : new Date()).toISOString();
}

export const isPaid = (job?: HomeJob): boolean => ['paid', 'prepaid'].includes(job?.payment_status ?? '');

const completionOf = (id: string, job?: HomeJob): JobChange => ({
  id,
  patch: { status: 'completed', completed_at: smartCompletedAt(job) },
});

export function createMarkComplete(home: HomeDay): HomeActions['markComplete'] {
  const completing = new Set<string>();

  return async (id, mode, onDone) => {
    const job = home.store.findJob(id);
    const isOver = job?.status === 'skipped' || (job?.status === 'completed' && !job.seasonal_plan_id);
    if (completing.has(id) || isOver || isPaid(job)) return STOPPED;
    completing.add(id);
    try {
      logger.logEvent('mark_done_press', { mode });
      void onJobDeparture(id);
      if (job?.seasonal_plan_id) {
        const seasonal = await completeSeasonal(home.store, job);
        if (!seasonal) return STOPPED;
        announce(home.store, [id]);
        onDone?.(seasonal);
        return { outcome: 'sent', seasonal };
      }
      const outcome = await completeOrdinary(home, id, job);
      if (outcome === 'refused') return STOPPED;
      logger.logEvent('mark_done_success', { mode });
      onDone?.();
      return { outcome };
    } finally {
      completing.delete(id);
    }
  };
}

async function completeOrdinary(home: HomeDay, id: string, job?: HomeJob) {
  const wasOnline = isOnline();
  const write = changeJob(home, completionOf(id, job));
  moveOn(home.store, [id]);
  const outcome = await write;
  if (outcome === 'queued') {
    home.store.set({ isOffline: true });
    if (job && !(await wasOnline)) await queueNextVisit(job);
  }
  return outcome;
}

/** The caller knows which jobs may be completed. Visits of a season, and those booked offline, are left out. */
export async function markAllComplete({ store }: HomeDay, ids: string[]): Promise<void> {
  const jobs = new Map(ids.map((id) => [id, store.findJob(id)]));
  const changes = [...jobs]
    .filter(([, job]) => !job?.seasonal_plan_id && job?.status !== 'pending_sync')
    .map(([id, job]) => completionOf(id, job));
  if (!changes.length) return;

  const tap = beginTap(store, changes);
  moveOn(store, idsOf(changes));
  const queued = await inTurn(idsOf(changes), () => writeTogether(store, changes)).finally(tap.settle);
  for (const job of queued.flatMap(({ id }) => jobs.get(id) ?? [])) await queueNextVisit(job);
}

/** Answers those that were queued. */
async function writeTogether(store: DayStore, changes: JobChange[]): Promise<JobChange[]> {
  const ids = await sendableNow(idsOf(changes));
  const sendable = changes.filter(({ id }) => ids.includes(id));
  const held = await keepAll(
    changes.filter((change) => !sendable.includes(change)),
    false,
  );
  if (!sendable.length) return held;
  try {
    await completeJobs(sendable);
  } catch {
    return [...held, ...(await keepAll(sendable, true))];
  }
  await patchCachedJobs(sendable.map(({ id, patch }) => ({ id, ...patch })));
  await takeJobStates(store, ids);
  return held;
}

/** Answers those that were queued. */
async function keepAll(changes: JobChange[], wereSent: boolean): Promise<JobChange[]> {
  const queued = [];
  for (const change of changes) if ((await keepForLater(change, wereSent)) === 'queued') queued.push(change);
  return queued;
}

const idsOf = (changes: JobChange[]): string[] => changes.map(({ id }) => id);

/** The rest of today's run is timed from now, by the business's clock. */
function moveOn(store: DayStore, completedIds: string[]): void {
  announce(store, completedIds);
  if (store.get().day !== store.today().todayDateStr) return;
  updateAnchorTime(store, nowIn(store.zone()).toPlainTime().toString({ smallestUnit: 'minute' }));
}

function announce(store: DayStore, completedJobIds: string[]): void {
  const getJobs = () => store.get().jobs;
  void announceUpNext({ getJobs, completedJobIds, today: getBusinessToday(), screen: 'Home' });
}

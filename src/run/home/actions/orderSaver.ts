import { getCachedUserId } from '@/core/identity';
import { getCachedJobs, getWaitingJobChanges } from '@/core/offline/caches';
import { withAuthRetry } from '@/core/session';
import { patchCachedJobs } from '@/jobs/writes/phoneCopy';
import type { ShownChange } from '@/jobs/writes/shownChanges';
import { noteTap } from '@/jobs/writes/tapJournal';
import { afterEarlierWrites, isOnline } from '@/jobs/writes/turns';
import { queueJobChange } from '@/jobs/writes/writeJob';
import { saveDayOrder } from '@/scheduling/dayOrderData';
import type { DayStore } from '../day/dayStore';
import type { HomeJob } from '../types';
import { showChanges } from './taps';
import type { RunChange } from './types';

const SAVE_MS = 10_000;
const RETRY_MS = 8000;

interface DayOrder {
  day: string;
  ids: string[];
  changes: RunChange[];
  tap: ShownChange;
}

export type OrderSaver = ReturnType<typeof createOrderSaver>;

/**
 * Saves the order of a day's jobs, one save at a time. If several orders of the same day wait, only the newest is
 * saved. The next load retries failed saves.
 */
export function createOrderSaver(store: DayStore) {
  /** By day: orders that wait for their first try, and orders that couldn't be sent. */
  const untried = new Map<string, DayOrder>();
  const unsaved = new Map<string, DayOrder>();
  let isSaving = false;
  // Runs one save or retry at a time. Other changes of the jobs don't wait for them.
  const oneAtATime = (task: () => Promise<void>) => afterEarlierWrites(['run order'], task);

  function markUnsaved(order: DayOrder): void {
    unsaved.get(order.day)?.tap.withdraw();
    unsaved.set(order.day, order);
    store.set({ isOffline: true });
  }

  function markSaved({ day, tap }: DayOrder): void {
    unsaved.get(day)?.tap.withdraw();
    tap.settle();
    if (unsaved.delete(day) && !unsaved.size) store.set({ isOffline: false });
  }

  async function save(order: DayOrder): Promise<void> {
    if (!(await isOnline())) {
      markUnsaved(order);
      await queueChanges(order.changes);
      return order.tap.settle();
    }
    await cacheOrder(order);
    const isSaved = await send(order, SAVE_MS);
    (isSaved ? markSaved : markUnsaved)(order);
  }

  async function saveNext(): Promise<void> {
    const [order] = untried.values();
    if (!order) return;
    untried.delete(order.day);
    try {
      await oneAtATime(() => save(order));
    } finally {
      await saveNext();
    }
  }

  return {
    /** Resolves at once if another save is running, which then sends this order too. */
    persistOrder: async (jobs: HomeJob[]): Promise<void> => {
      const order = showOrder(store, jobs);
      untried.get(order.day)?.tap.withdraw();
      untried.set(order.day, order);
      if (isSaving) return;
      isSaving = true;
      await saveNext().finally(() => (isSaving = false));
    },

    hasUnsaved: (): boolean => unsaved.size > 0,

    async retryUnsaved(): Promise<void> {
      if (!unsaved.size) return;
      await oneAtATime(async () => {
        for (const order of unsaved.values()) {
          if ((await isWorkedOff(order)) || (await send(order, RETRY_MS))) markSaved(order);
        }
      });
    },
  };
}

function showOrder(store: DayStore, jobs: HomeJob[]): DayOrder {
  // The user may have switched to another day since they confirmed the new order.
  const viewed = store.get().day;
  const isViewed = jobs.some((job) => job.scheduled_date === viewed);
  const day = isViewed ? viewed : (jobs[0]?.scheduled_date ?? viewed);
  if (isViewed) store.setJobs((shown) => [...shown, ...jobs.filter(({ id }) => !store.findJob(id))]);
  const changes = jobs.map(({ id }, place) => ({ id, patch: { sort_order: place + 1 } }));
  return { day, ids: jobs.map(({ id }) => id), changes, tap: beginTap(store, changes) };
}

/** Shows the order. The phone stores it until it is saved or replaced, in case the app is killed. */
function beginTap(store: DayStore, changes: RunChange[]): ShownChange {
  const shown = showChanges(store, changes);
  const forget = noteTap(changes);
  const ending = (end: () => void) => () => {
    end();
    void forget();
  };
  return { settle: ending(shown.settle), withdraw: ending(shown.withdraw) };
}

async function queueChanges(changes: RunChange[]): Promise<void> {
  for (const change of changes) await queueJobChange(change);
}

const cacheOrder = ({ changes }: DayOrder) =>
  patchCachedJobs(changes.map(({ id, patch }) => ({ id, ...patch })));

async function send(order: DayOrder, ms: number): Promise<boolean> {
  if (!getCachedUserId()) return false;
  try {
    await withAuthRetry(() => saveDayOrder(order.day, order.ids, ms));
    await queueChanges(await findOutdatedInQueue(order));
    return true;
  } catch {
    return false;
  }
}

/**
 * Returns the changes of those jobs for which an older `sort_order` still waits in the queue. These changes must be
 * queued too. Otherwise, the older value would be sent last, and replace the new one.
 */
async function findOutdatedInQueue({ changes }: DayOrder): Promise<RunChange[]> {
  const waiting = await getWaitingJobChanges();
  return changes.filter(({ id, patch }) => {
    const last = waiting.findLast(({ entityId, payload }) => entityId === id && 'sort_order' in payload);
    return last && last.payload.sort_order !== patch.sort_order;
  });
}

/** Whether the order no longer matters, as none of its jobs is pending. */
async function isWorkedOff({ ids }: DayOrder): Promise<boolean> {
  const statuses = new Map((await getCachedJobs()).map(({ id, status }) => [id, status]));
  return ids.every((id) => (statuses.get(id) ?? 'pending') !== 'pending');
}

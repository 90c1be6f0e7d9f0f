import { toast, toastError } from '@/core/dialogs';
import type { CachedJob } from '@/core/offline/caches';
import type { Sender } from '@/core/offline/sender';
import { t } from '@/i18n/messages';
import { cacheRows } from '@/jobs/writes/phoneCopy';
import type { JobChange } from '@/jobs/writes/types';
import { jobsUpdate } from '@/jobs/writes/writeData';
import { writeJobsAtOnce } from '@/jobs/writes/writeJob';
import { skipChange } from '@/jobs/skipChange';
import { showChanges } from '@/run/home/actions/taps';
import type { RunChange } from '@/run/home/actions/types';
import { ownedOrHelping } from '@/jobs/ownedOrHelping';
import { type CrewJobRow, ownPending } from '../run/crewJob';
import { tellOwner } from '../tellOwner';
import type { CrewRun } from './crewRun';

// Changes of many jobs of the run at once. They throw only if they can be neither sent nor stored for later.

const SAVE_MS = 10_000;

/** Returns the changed rows. */
type SendAll = (changes: JobChange[], sender: Sender) => Promise<CachedJob[]>;

/** Shows the changes, then sends or queues them. Returns how many jobs have changed, or "queued". */
async function changeJobs(run: CrewRun, changes: RunChange[], sendAll: SendAll): Promise<number | 'queued'> {
  const shown = showChanges(run.store, changes);
  let changed: CachedJob[] = [];
  const send = async (sendable: JobChange[], sender: Sender) => {
    changed = await sendAll(sendable, sender);
    // The member's next change needs these new versions, and the reload below may fail.
    await cacheRows(changed, { member: sender, isOwn: true });
  };
  const queued = await writeJobsAtOnce(changes, send, SAVE_MS).finally(shown.settle);
  if (queued.length) return 'queued';
  if (changed.length < changes.length) toastError(t('phase3.bookingChanged'));
  void run.reload();
  return changed.length;
}

/** Skips the jobs that the member leads and hasn't done yet. */
export async function skipRemaining(run: CrewRun, typed: string): Promise<void> {
  const reason = typed.trim() || 'Other';
  const now = new Date();
  const changes = ownPending(run.store.get().jobs).map((job) => skipChange(job, reason, now));
  if (!changes.length) return;
  const count = await changeJobs(run, changes, sendSkips);
  if (!count || count === 'queued') return;
  const params = { count, reason };
  tellOwner({ titleKey: 'crew.skippedBulkNotifTitle', bodyKey: 'crew.skippedBulkNotifBody', params });
}

/** Skipping a job also stops its running timer. Jobs whose timers stop at the same time are skipped in one update. */
async function sendSkips(changes: JobChange[], { client, ask, userId, businessId }: Sender) {
  const stops = [...new Set(changes.map(({ patch }) => patch.completed_at))];
  const skipped = stops.map((stop) => {
    const alike = changes.filter(({ patch }) => patch.completed_at === stop);
    return ask(
      jobsUpdate(alike[0]!.patch, client)
        .in(
          'id',
          alike.map(({ id }) => id),
        )
        // `seen` has the jobs' scheduled day, as the member saw it. A job that was moved to another day since isn't
        // skipped.
        .match({ ...alike[0]!.seen, user_id: businessId, assigned_to: userId, status: 'pending' })
        .select(),
    );
  });
  return (await Promise.all(skipped)).flat();
}

/** Takes the member's open jobs in their new order. */
export async function saveRunOrder(run: CrewRun, jobs: readonly CrewJobRow[]): Promise<void> {
  const slots = distinctSortOrders(jobs.map(({ sort_order }) => sort_order));
  const changes = jobs.map(({ id }, place) => ({ id, patch: { sort_order: slots[place] } }));
  if ((await changeJobs(run, changes, sendOrder)) === 'queued') toast(t('crew.orderSavedLocally'));
}

/**
 * Returns the `sort_order` values to hand out in the new order, without duplicates. Visits of different series may
 * share a value, and swapping those would change nothing.
 */
export function distinctSortOrders(places: readonly number[]): number[] {
  let last = 0;
  return [...places].sort((a, b) => a - b).map((place) => (last = Math.max(place, last + 1)));
}

/**
 * Updates each job by itself: crew members aren't allowed to call `saveDayOrder`, which saves the order of a whole day.
 */
async function sendOrder(changes: JobChange[], { client, ask, userId, businessId }: Sender) {
  const stamp = { edited_by: userId, edit_reason: 'Route reordered by crew' };
  const moved = changes.map(({ id, patch }) =>
    ask(
      jobsUpdate({ ...patch, ...stamp }, client)
        .match({ id, user_id: businessId })
        .or(ownedOrHelping(userId))
        .select(),
    ),
  );
  return (await Promise.all(moved)).flat();
}

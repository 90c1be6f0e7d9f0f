import { getCachedUserId } from '@/core/identity';
import { generateLocalUuid } from '@/core/net';
import { type CachedJob, readStoredRows, versionFor } from '@/core/offline/caches';
import { changeKeptList, readKeptList } from '@/core/offline/keptList';
import { keepJobUpdate, valuesBeforePatch } from '@/core/offline/writers';
import type { JobChange } from './types';
import { sendQueueFor } from './waiting';

// On a weak signal a write is on its way for many seconds before it fails and is queued. Until then the tap is noted
// here, in case the app is killed.

const KEY = 'tavrel_taps_under_way';

interface Entry {
  tapId: string;
  userId: string | null;
  changes: JobChange[];
}

const isOwn = ({ userId }: Entry): boolean => userId === getCachedUserId();

export const getTapsUnderWay = async (): Promise<Entry[]> => (await readKeptList<Entry>(KEY)).filter(isOwn);

/** Notes the changes on the phone. Returns a function that removes them again. */
export function noteTap(changes: JobChange[]): () => Promise<void> {
  const entry = { tapId: generateLocalUuid(), userId: getCachedUserId() };
  // Read at once, to note the values that the member saw: the app may soon load what others have changed.
  const stored = readStoredRows<CachedJob>('JOB');
  void rewrite(async (entries) => {
    const jobs = new Map((await stored).map((job) => [job.id, job]));
    const made = changes.map((change) => {
      const job = jobs.get(change.id);
      return { ...change, known: versionFor(job, change.known), seen: valuesBeforePatch(job, change.patch) };
    });
    return [...entries, { ...entry, changes: made }];
  });
  return () => rewrite((entries) => entries.filter(({ tapId }) => tapId !== entry.tapId));
}

/**
 * Queues the changes that were under way when the app was killed. Call this before the first load. The replay notices
 * if a change had arrived after all.
 */
export const queueInterruptedTaps = (): Promise<void> =>
  rewrite(async (entries) => {
    const own = entries.filter(isOwn);
    if (!own.length) return entries;
    const sentAt = new Date().toISOString();
    const changes = own.flatMap((entry) => entry.changes);
    for (const { id, patch, known, seen, reanchor, moveGuard, timerGuard } of changes) {
      await keepJobUpdate(id, patch, known, {
        reanchor,
        moveGuard,
        timerGuard,
        sentAt,
        ...(seen && { seen }),
      });
    }
    // The replay at the app's start may have begun before these changes were queued, so they are sent now. If that
    // fails, the next replay sends them.
    sendQueueFor(changes.map(({ id }) => id)).catch(() => {});
    return entries.filter((entry) => !own.includes(entry));
  });

/** Never throws, as the write itself doesn't depend on the notes. */
const rewrite = (change: (entries: Entry[]) => Entry[] | Promise<Entry[]>): Promise<void> =>
  changeKeptList(KEY, change).catch((failure) =>
    console.warn('The taps under way could not be kept:', failure),
  );

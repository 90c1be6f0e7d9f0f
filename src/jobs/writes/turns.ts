import { isNetReachable } from '@/core/net';
import { network } from '@/platform/network';
import { finishPendingReanchors } from '../series/reanchor';
import { sendQueueFor, waitingChangesOf } from './waiting';

// The writes of one job are sent in the order in which they were made, at once or from the queue.

export const isOnline = async (): Promise<boolean> => isNetReachable(await network.read());

const lastWrites = new Map<string, Promise<unknown>>();

/** Runs the task when the earlier writes of these jobs are sent or queued. Otherwise "Done" could overtake "Start". */
export function afterEarlierWrites<T>(ids: string[], task: () => Promise<T>): Promise<T> {
  const write = Promise.allSettled(ids.flatMap((id) => lastWrites.get(id) ?? [])).then(task);
  for (const id of ids) lastWrites.set(id, write);
  return write.finally(() => {
    for (const id of ids) if (lastWrites.get(id) === write) lastWrites.delete(id);
  });
}

/**
 * Returns the jobs whose `columns` can be written now. Sends their queued changes first, as these would conflict with a
 * newer write.
 */
export async function jobsToSendNow(ids: string[], columns: string[]): Promise<string[]> {
  if (!(await isOnline())) return [];
  // A visit that was booked offline may get another id from the backend. Only the queue learns it, so changes wait
  // there.
  const booked = (await waitingChangesOf(ids)).filter(({ op }) => op === 'CREATE');
  const held = booked.length ? await waitingIds(ids) : await sendWaiting(ids, columns);
  return ids.filter((id) => !held.includes(id));
}

/**
 * Sends what waits on the phone for these jobs, before their `columns` change. Returns the jobs for which something
 * still waits.
 */
export async function sendWaiting(ids: string[], columns?: string[]): Promise<string[]> {
  await sendQueueFor(ids);
  const waiting = await waitingIds(ids);
  const others = ids.filter((id) => !waiting.includes(id));
  return [...waiting, ...(await finishPendingReanchors(others, columns))];
}

const waitingIds = async (ids: string[]) => (await waitingChangesOf(ids)).map(({ entityId }) => entityId);

import { z } from 'zod';
import { withTimeout } from '@/core/net';
import { exclusively } from '@/platform/lock';
import { storage } from '@/platform/storage';
import { isCurrent } from '@/timer/store/lists';
import { isRecorderInBuild } from './recorder/gate';
import { KEEP_MS } from './recorderKeys';
import { findScope } from './scope';

// The job timer sets the fences around jobs. It queues each crossing here for the recorder, which takes the earliest
// first.

const KEY = 'MILEAGE_FENCES_V1';
const keyOf = (businessId: string, userId: string) => `${KEY}:${businessId}:${userId}`;

const isInstant = (text: string): boolean => !Number.isNaN(Date.parse(text));

const JobCrossing = z.object({
  /** The job's id */
  ref: z.string(),
  type: z.enum(['enter', 'exit']),
  at: z.string().refine(isInstant),
  /** The phone reported the crossing late. */
  isLate: z.boolean().optional(),
});
export type JobCrossing = z.infer<typeof JobCrossing>;

const isSame = (a: JobCrossing, b: JobCrossing): boolean =>
  a.ref === b.ref && a.type === b.type && a.at === b.at;

async function read(key: string): Promise<JobCrossing[]> {
  const { data } = z.array(JobCrossing).safeParse(JSON.parse((await storage.get(key)) ?? '[]'));
  if (!data) throw new Error('mileage_fence_inbox_invalid');
  return data;
}

const change = (key: string, next: (events: JobCrossing[]) => JobCrossing[]): Promise<void> =>
  exclusively(KEY, async () => storage.set(key, JSON.stringify(next(await read(key)))));

/** `userId` is the member for whom the job timer had set the fence. */
export async function queueMileageFence(
  userId: string,
  businessId: string,
  event: JobCrossing,
): Promise<void> {
  if (!isRecorderInBuild()) return;
  await change(keyOf(businessId, userId), (events) => {
    // Drop old crossings. The recorder takes only those of owners, so other members' crossings would pile up.
    const recent = events.filter(({ at }) => Date.now() - Date.parse(at) <= KEEP_MS);
    return recent.some((queued) => isSame(queued, event)) ? recent : [...recent, event];
  });
}

/** Returns false if the event can't be taken yet. */
type Taker = (event: JobCrossing) => Promise<boolean>;
let take: Taker = async () => false;

/** The recorder registers itself here at start. */
export const handMileageFencesTo = (taker: Taker): void => void (take = taker);

let isDraining = false;

/** Hands the signed-in member's crossings to the recorder, until the deadline in milliseconds. Never throws. */
export async function drainMileageFences(deadline: number): Promise<void> {
  if (isDraining || Date.now() >= deadline) return;
  isDraining = true;
  const work = drain(deadline).finally(() => (isDraining = false));
  // After the deadline, a crossing that is being handed over goes on. No other drain starts until it has ended.
  await withTimeout(work, deadline - Date.now()).catch(() => {});
}

async function drain(deadline: number): Promise<void> {
  const scope = await findScope();
  if (!scope) return;
  const key = keyOf(scope.business, scope.user);
  while (Date.now() < deadline && isCurrent(scope)) {
    const [first] = await exclusively(KEY, () => read(key));
    if (!first || !(await take(first))) return;
    await change(key, (events) => events.filter((event) => !isSame(event, first)));
  }
}

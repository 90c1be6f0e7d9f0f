import type { Run } from './scheduled.ts';

interface Queue {
  /** The queue's name in the tables `queues` and `setbacks`. */
  kind: string;
  /** How many items are worked on side by side. */
  atOnce: number;
}

/** This many failures without a success between them mean that another company's service is down. */
const OUTAGE = 3;

/**
 * Works through a queue in a scheduled run. `claim` returns the next items, at most `most`. Once the service that the
 * queue needs `isDown`, `claim` returns only items that can do without it. `work` returns false if the service gave no
 * answer.
 */
export async function workThrough<T>(
  { server, hasRoom }: Pick<Run, 'server' | 'hasRoom'>,
  { kind, atOnce }: Queue,
  claim: (most: number, isDown: boolean) => T[] | Promise<T[]>,
  work: (item: T) => Promise<boolean>,
): Promise<void> {
  const noteQueue = (p_is_held_up: boolean) => server.rpc('note_queue', { p_name: kind, p_is_held_up });
  let isHeldUp: boolean | undefined;
  let failures = 0;
  // A few items go first, so that an outage affects only these.
  for (let most = OUTAGE; hasRoom(); most = failures ? OUTAGE : atOnce) {
    const isDown = failures >= OUTAGE;
    const items = await claim(most, isDown);
    if (!items.length) break;
    const hasAnswered = (await Promise.all(items.map(work))).includes(true);
    if (isDown) continue;
    failures = hasAnswered ? 0 : failures + items.length;
    if (hasAnswered && isHeldUp !== false) await noteQueue(false);
    isHeldUp = isHeldUp !== false && !hasAnswered;
  }
  if (isHeldUp) await noteQueue(true);
}

/** Another company's service gave no answer, so it may be down. */
export class NoAnswer extends Error {}

/**
 * Works through the `due` items in a scheduled run. Businesses take turns, so that none waits while another has
 * thousands of items.
 *
 * `work` returns "again" if the item isn't finished, and "busy" if another company's service takes nothing at present.
 * If `work` throws, the table `setbacks` notes the item, and the database function `private.may_try` can then delay its
 * next try. After "busy" or a `NoAnswer`, the business's other items wait for the next run.
 */
export async function takeTurns<T extends { id: string; user_id: string }>(
  run: Pick<Run, 'server' | 'hasRoom'>,
  queue: Queue,
  due: T[],
  work: (item: T) => Promise<'again' | 'busy' | void>,
): Promise<void> {
  const turns = [...Map.groupBy(due, ({ user_id }) => user_id).values()];
  const claim = (most: number, isDown: boolean) => (isDown ? [] : turns.splice(0, most));
  await workThrough(run, queue, claim, async (own) => {
    const item = own.shift()!;
    let hasAnswered: boolean;
    try {
      const outcome = await work(item);
      if (outcome === 'again') own.unshift(item);
      hasAnswered = outcome !== 'busy';
    } catch (error) {
      console.error(`The ${queue.kind} ${item.id} has to wait: ${(error as Error).message}`);
      await run.server.rpc('note_setback', { p_kind: queue.kind, p_subject: item.id });
      hasAnswered = !(error instanceof NoAnswer);
    }
    if (hasAnswered && own.length) turns.push(own);
    return hasAnswered;
  });
}

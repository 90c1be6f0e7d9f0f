import type { Run } from './scheduled.ts';

interface Queue {
  /** The queue's name in the tables `queues` and `setbacks`. */
  kind: string;
  /** How many items are worked on side by side. */
  atOnce: number;
}

/** If this many items in a row get no answer, another company's service is down. */
const OUTAGE = 3;

/**
 * Works through a queue in a scheduled run. `claim` returns the next items, at most `most`. Once the service that the
 * queue needs `isDown`, `claim` returns only items that can do without it. `work` returns whether the service answered,
 * or nothing if it may not have been asked.
 *
 * Items go in batches, as a claim can't tell which businesses are being served. If `inBatches` is false, the next item
 * begins as soon as one has ended.
 */
export async function workThrough<T>(
  { server, hasRoom }: Pick<Run, 'server' | 'hasRoom'>,
  { kind, atOnce }: Queue,
  claim: (most: number, isDown: boolean) => T[] | Promise<T[]>,
  work: (item: T) => Promise<boolean | void>,
  inBatches = true,
): Promise<void> {
  const noteQueue = (p_is_held_up: boolean) => server.rpc('note_queue', { p_name: kind, p_is_held_up });
  const underWay = new Set<Promise<void>>();
  let isAnyTried = false;
  let answers = 0;
  /** Since the last answer */
  let failures = 0;

  async function workOn(item: T, isDown: boolean): Promise<void> {
    const answersBefore = answers;
    const hasAnswered = await work(item);
    if (isDown) return;
    if (hasAnswered) {
      answers += 1;
      failures = 0;
      if (answers === 1) await noteQueue(false);
    } else if (hasAnswered === false && answers === answersBefore) {
      failures += 1;
    }
  }

  for (;;) {
    const isDown = failures >= OUTAGE;
    // A few items go first, so that an outage affects only these.
    const most = answers || isDown ? atOnce : OUTAGE - failures;
    const items = hasRoom() ? await claim(most - underWay.size, isDown) : [];
    for (const item of items) {
      const ended = workOn(item, isDown).finally(() => underWay.delete(ended));
      underWay.add(ended);
    }
    if (!underWay.size) break;
    isAnyTried = true;
    await (inBatches ? Promise.all(underWay) : Promise.race(underWay));
  }
  if (isAnyTried && !answers) await noteQueue(true);
}

/** Another company's service gave no answer, so it may be down. */
export class NoAnswer extends Error {}

/**
 * Works through the `due` items in a scheduled run. Businesses take turns, so that none waits while another has
 * thousands of items.
 *
 * `work` returns "again" if the item isn't finished, and "busy" if another company's service takes nothing at present.
 * If `work` throws, the table `setbacks` notes the item, and the database function `private.may_try` can then delay its
 * next try.
 */
export async function takeTurns<T extends { id: string; user_id: string }>(
  run: Pick<Run, 'server' | 'hasRoom'>,
  queue: Queue,
  due: T[],
  work: (item: T) => Promise<'again' | 'busy' | void>,
): Promise<void> {
  const failed = run.server.from('setbacks').select('subject').eq('kind', queue.kind);
  const hasFailed = new Set((await failed.throwOnError()).data.map(({ subject }) => subject));
  // Items that have failed before come last: a run whose first items fail looks like an outage.
  const inOrder = [...due].sort((one, other) => +hasFailed.has(one.id) - +hasFailed.has(other.id));
  const turns = [...Map.groupBy(inOrder, ({ user_id }) => user_id).values()];
  const claim = (most: number, isDown: boolean) => (isDown ? [] : turns.splice(0, most));
  async function serve(own: T[]): Promise<boolean | void> {
    const item = own.shift()!;
    try {
      const outcome = await work(item);
      if (outcome === 'again') own.unshift(item);
      return outcome !== 'busy';
    } catch (error) {
      console.error(`The ${queue.kind} ${item.id} has to wait: ${(error as Error).message}`);
      await run.server.rpc('note_setback', { p_kind: queue.kind, p_subject: item.id });
      if (error instanceof NoAnswer) return false;
    } finally {
      if (own.length) turns.push(own);
    }
  }
  await workThrough(run, queue, claim, serve, false);
}

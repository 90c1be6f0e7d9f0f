import type { Run } from './scheduled.ts';

interface Turns {
  /**
   * The queue's name. If an item fails, the table `setbacks` notes the item and this name. The database function
   * `private.may_try` can then delay the item's next try.
   */
  kind: string;
  /** How many businesses are served side by side. */
  atOnce: number;
}

/** If this many items in a row get no answer, another company's service is down. */
const OUTAGE = 3;

/** Another company's service gave no answer, so it may be down. */
export class NoAnswer extends Error {}

/**
 * Works through the `due` items in a scheduled run. Businesses take turns, so that none waits while another has
 * thousands of items. `work` returns "stop" if all other items would fail too, and "again" if the item isn't finished.
 * It throws a `NoAnswer` if the others might fail too.
 */
export async function takeTurns<T extends { id: string; user_id: string }>(
  { server, hasRoom }: Pick<Run, 'server' | 'hasRoom'>,
  { kind, atOnce }: Turns,
  due: T[],
  work: (item: T) => Promise<'stop' | 'again' | void>,
): Promise<void> {
  const setbacks = await server.from('setbacks').select('subject').eq('kind', kind).throwOnError();
  const failed = new Set(setbacks.data.map(({ subject }) => subject));
  // Items that have failed before come last: a run whose first items fail looks like an outage.
  const inOrder = [...due].sort((one, other) => Number(failed.has(one.id)) - Number(failed.has(other.id)));
  const turns = [...Map.groupBy(inOrder, ({ user_id }) => user_id).values()];
  let isOver = false;
  let isHeldUp = true;
  let unanswered = 0;

  async function serveNext(): Promise<void> {
    const own = turns.shift()!;
    const item = own.shift()!;
    try {
      const outcome = await work(item);
      if (outcome === 'again') own.unshift(item);
      if (outcome === 'stop') {
        isOver = true;
      } else {
        unanswered = 0;
        if (isHeldUp) await server.rpc('note_queue', { p_name: kind, p_is_held_up: false });
        isHeldUp = false;
      }
    } catch (error) {
      console.error(`The ${kind} ${item.id} has to wait: ${(error as Error).message}`);
      await server.rpc('note_setback', { p_kind: kind, p_subject: item.id });
      if (error instanceof NoAnswer) unanswered += 1;
      isOver ||= unanswered >= OUTAGE;
    }
    if (own.length) turns.push(own);
  }
  async function serve(): Promise<void> {
    while (turns.length && !isOver && hasRoom()) await serveNext();
  }
  // A few items go first, so that an outage affects only these.
  await Promise.all(turns.slice(0, OUTAGE).map(serveNext));
  await Promise.all(Array.from({ length: atOnce }, serve));
  if (isHeldUp && due.length) await server.rpc('note_queue', { p_name: kind, p_is_held_up: true });
}

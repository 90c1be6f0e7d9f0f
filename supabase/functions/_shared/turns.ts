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

/** This many items in a row without an answer mean an outage. At the start of a run, one is enough. */
const OUTAGE = 3;

/**
 * Works through the `due` items in a scheduled run. Businesses take turns, so that none waits while another has
 * thousands of items. `work` returns "stop" if all other items would fail too, "no answer" if they might, and "again"
 * if the item isn't finished.
 */
export async function takeTurns<T extends { id: string; user_id: string }>(
  { server, hasRoom }: Pick<Run, 'server' | 'hasRoom'>,
  { kind, atOnce }: Turns,
  due: T[],
  work: (item: T) => Promise<'stop' | 'no answer' | 'again' | void>,
): Promise<void> {
  const turns = [...Map.groupBy(due, ({ user_id }) => user_id).values()];
  let isOver = false;
  let isHeldUp = true;
  let unanswered = OUTAGE - 1;

  async function serveNext(): Promise<void> {
    const own = turns.shift()!;
    const item = own.shift()!;
    try {
      const outcome = await work(item);
      if (outcome === 'again') own.unshift(item);
      if (outcome === 'stop') {
        isOver = true;
      } else if (outcome === 'no answer') {
        unanswered += 1;
        isOver ||= unanswered >= OUTAGE;
        await server.rpc('note_setback', { p_kind: kind, p_subject: item.id });
      } else {
        unanswered = 0;
        if (isHeldUp) await server.rpc('note_queue', { p_name: kind, p_is_held_up: false });
        isHeldUp = false;
      }
    } catch (error) {
      console.error(`The ${kind} ${item.id} has to wait: ${(error as Error).message}`);
      await server.rpc('note_setback', { p_kind: kind, p_subject: item.id });
    }
    if (own.length) turns.push(own);
  }
  async function serve(): Promise<void> {
    while (turns.length && !isOver && hasRoom()) await serveNext();
  }
  // A single item goes first: if `work` returns "no answer" for it, the others aren't tried.
  if (turns.length) await serveNext();
  await Promise.all(Array.from({ length: atOnce }, serve));
  if (isHeldUp && due.length) await server.rpc('note_queue', { p_name: kind, p_is_held_up: true });
}

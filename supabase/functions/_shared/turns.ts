import type { Run } from './scheduled.ts';

interface Turns {
  /** The queue's name in `setbacks`. Items that wait for another try aren't in `due`. */
  kind: string;
  /** How many businesses are served side by side. */
  atOnce: number;
}

/** So many items in a row without an answer are an outage. At the start of a run, one is enough. */
const OUTAGE = 3;

/**
 * Works through the `due` items in a scheduled run. Businesses take turns, each with its own items in order, so that
 * none waits for another one's thousands. An item that fails waits longer each time. `work` returns "stop" if all
 * others would fail too, "no answer" if they might, and "again" if it has done a part.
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
  // A single item goes first, so that few run into an outage.
  if (turns.length) await serveNext();
  await Promise.all(Array.from({ length: atOnce }, serve));
  if (isHeldUp && due.length) await server.rpc('note_queue', { p_name: kind, p_is_held_up: true });
}

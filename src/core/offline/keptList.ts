import { exclusively } from '@/platform/lock';
import { storage } from '@/platform/storage';

// Lists that the phone stores as JSON. Most of them hold what still has to be sent.

/** Throws a `SyntaxError` with the message `broken` if the stored text is no list. */
export async function readKeptList<Item>(key: string, broken = 'stored_list_invalid'): Promise<Item[]> {
  const text = (await storage.get(key)) ?? '[]';
  let list: unknown;
  try {
    list = JSON.parse(text);
  } catch {
    // `list` stays undefined, which is refused below.
  }
  if (!Array.isArray(list)) throw new SyntaxError(broken);
  return list;
}

/**
 * For the `catch` after reading a stored list. Replaces a broken list by an empty one, so that items can be added
 * again. Throws other failures, as the storage may work again later.
 */
export function emptyIfBroken(failure: unknown): never[] {
  if (failure instanceof SyntaxError) return [];
  throw failure;
}

/** `src/settings/askToSignOut.ts` says for each of these lists what still waits to be sent. */
export type KeptListName =
  | '@pending_reanchors'
  | 'AUTOTIMER_CORRECTIONS'
  | 'AUTOTIMER_EVENT_QUEUE'
  | 'AUTOTIMER_REMOVALS'
  | 'AUTOTIMER_VISITS'
  | 'PHOTO_RETRY_QUEUE'
  | 'tavrel_taps_under_way';

/**
 * Stores the list that `change` returns, unless it is the same one. Changes of a list run one after another. A broken
 * list counts as empty.
 */
export const changeKeptList = <Item>(
  key: KeptListName | `${KeptListName}:${string}`,
  change: (items: Item[]) => Item[] | Promise<Item[]>,
): Promise<void> =>
  exclusively(key, async () => {
    const before = await readKeptList<Item>(key).catch(emptyIfBroken);
    const after = await change(before);
    if (after !== before) await storage.set(key, JSON.stringify(after));
  });

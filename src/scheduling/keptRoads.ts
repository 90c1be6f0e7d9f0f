import { ROADS_KEY_START } from '@/core/offline/caches';
import { storage } from '@/platform/storage';

// The roads of the latest runs stay on the device. Each run has an entry of its own; the index lists them,
// newest first.

const INDEX = `${ROADS_KEY_START}index`;
const MOST_ENTRIES = 8;
const LONGEST_ENTRY = 600_000;

/** The roads kept as `name` after `since`; null if there are none that can be read. */
export async function readKeptRoads(name: string, since: number): Promise<unknown> {
  try {
    const entry = JSON.parse((await storage.get(ROADS_KEY_START + name)) ?? 'null') as Record<
      string,
      unknown
    > | null;
    return typeof entry?.at === 'number' && entry.at > since ? entry.legs : null;
  } catch {
    return null;
  }
}

let writes = Promise.resolve();

/**
 * Stores the roads of a run. Writes take turns, so that none drops another's entry from the index. Never fails: roads
 * that can't be stored are looked up again.
 */
export function keepRoads(name: string, legs: object[], isStillWanted: () => boolean): Promise<void> {
  const entry = JSON.stringify({ at: Date.now(), legs });
  const write = async () => {
    if (entry.length > LONGEST_ENTRY || !isStillWanted()) return;
    const index: unknown = JSON.parse((await storage.get(INDEX)) ?? '[]');
    const known = (Array.isArray(index) ? index : []).filter(
      (key): key is string =>
        typeof key === 'string' && key.startsWith(ROADS_KEY_START) && key !== ROADS_KEY_START + name,
    );
    const keys = [ROADS_KEY_START + name, ...known];
    await storage.set(ROADS_KEY_START + name, entry);
    await storage.set(INDEX, JSON.stringify(keys.slice(0, MOST_ENTRIES)));
    await storage.remove(...keys.slice(MOST_ENTRIES));
  };
  return (writes = writes.then(write).catch(() => {}));
}

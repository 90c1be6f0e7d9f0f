import { z } from 'zod';
import { Refusal, type Env } from './answer.ts';
import type { Server } from './clients.ts';
import { limit } from './limits.ts';
import type { Membership } from './staff.ts';
import {
  askPatiently,
  isPlausible,
  keyOf,
  knownSince,
  type Leg,
  pointKeyOf,
  type Place,
  PROVIDER,
} from './roads.ts';

/** The most drives in one request to the provider. */
const MOST_DRIVES = 1000;
/** The app waits only 9 seconds. */
const LONGEST_MS = 8000;
/** How many drives a business may look up in a month. */
const DRIVES_A_MONTH = 300_000;

const Matrix = z.object({
  sources_to_targets: z.array(
    z.array(z.object({ distance: z.number().nullish(), time: z.number().nullish() })),
  ),
});

interface Drive extends Leg {
  metres: number;
  seconds: number;
}

/**
 * The time and the distance from each point to each other point. Null where no road is found, and for unknown drives
 * once the month's limit is reached. Returns null if the project has no provider of roads.
 */
export async function drivesBetween(
  points: readonly Place[],
  { business_id }: Membership,
  server: Server,
  env: Env,
) {
  if (!env('ROADS_URL')) return null;
  const names = points.map(pointKeyOf);
  const places = [...new Set(names)];
  const drives = new Map(
    (await knownDrives(business_id, places, server)).map((drive) => [keyOf(drive), drive]),
  );
  const cached = drives.size;

  const requests = missingBlocks(places, drives);
  const isCapped = requests.length > 0 && !(await mayLookUp(requests, business_id, server));
  const signal = AbortSignal.timeout(LONGEST_MS);
  const answers = await Promise.allSettled(
    isCapped ? [] : requests.map((block) => askProvider(block, env, signal)),
  );
  // Known drives aren't stored again: their lines for the map would be lost.
  const found = answers
    .flatMap((answer) => (answer.status === 'fulfilled' ? answer.value : []))
    .filter((drive) => !drives.has(keyOf(drive)));
  const fields = { provider: PROVIDER, line: null, fetched_at: new Date().toISOString() };
  if (found.length)
    await server
      .from('road_legs')
      .upsert(found.map((drive) => ({ business_id, ...drive, ...fields })))
      .throwOnError();
  const failed = answers.find((answer) => answer.status === 'rejected');
  if (failed) throw failed.reason;
  for (const drive of found) drives.set(keyOf(drive), drive);

  const table = (field: 'metres' | 'seconds') =>
    names.map((from_point) =>
      names.map((to_point) =>
        from_point === to_point ? 0 : (drives.get(keyOf({ from_point, to_point }))?.[field] ?? null),
      ),
    );
  return {
    durations: table('seconds'),
    distances: table('metres'),
    meta: {
      enabled: true,
      known_pairs: drives.size,
      fetched_elements: drives.size - cached,
      cached_elements: cached,
      budget_hit: isCapped,
    },
  };
}

async function mayLookUp(blocks: readonly Block[], subject: string, server: Server): Promise<boolean> {
  const times = blocks.reduce((sum, { from, to }) => sum + from.length * to.length, 0);
  try {
    const month = { most: DRIVES_A_MONTH, minutes: 30 * 24 * 60 };
    await limit(server, { kind: 'road_drives', subject, times, ...month });
    return true;
  } catch (error) {
    if (error instanceof Refusal) return false;
    throw error;
  }
}

/** All drives from each of these starts to each of these ends */
interface Block {
  from: string[];
  to: string[];
}

/** Parts of the block that each fit into one request */
function partsOf({ from, to }: Block): Block[] {
  const most = Math.floor(MOST_DRIVES / to.length);
  return Array.from({ length: Math.ceil(from.length / most) }, (_, index) => ({
    from: from.slice(index * most, (index + 1) * most),
    to,
  }));
}

async function knownDrives(business_id: string, places: string[], server: Server): Promise<Drive[]> {
  const { data } = await server
    .from('road_legs')
    .select('from_point, to_point, metres, seconds')
    .match({ business_id, provider: PROVIDER })
    .in('from_point', places)
    .in('to_point', places)
    .gte('fetched_at', knownSince())
    .throwOnError();
  return data as Drive[];
}

/**
 * Returns a few instances of `Block`, which together have all unknown drives. Places with unknown drives are moved from
 * `old` to `fresh` until all drives between the places in `old` are known. The blocks then have all drives from and to
 * the places in `fresh`.
 */
function missingBlocks(places: string[], drives: ReadonlyMap<string, Drive>): Block[] {
  const isKnown = (from_point: string, to_point: string) =>
    from_point === to_point || drives.has(keyOf({ from_point, to_point }));
  const old = [...places];
  const fresh: string[] = [];
  for (;;) {
    const gaps = old.map((a) => old.filter((b) => !isKnown(a, b) || !isKnown(b, a)).length);
    const most = Math.max(...gaps);
    if (most === 0) break;
    fresh.push(...old.splice(gaps.indexOf(most), 1));
  }
  // If only one place is left in `old`, it is treated as new too. Then one block has all drives, and the second block
  // isn't needed.
  if (fresh.length && old.length === 1) fresh.push(...old.splice(0));
  return fresh.length ? [...partsOf({ from: fresh, to: places }), ...partsOf({ from: old, to: fresh })] : [];
}

async function askProvider({ from, to }: Block, env: Env, signal: AbortSignal): Promise<Drive[]> {
  const located = (names: string[]) =>
    names.map((name) => ({ location: name.split(',').map(Number).reverse() }));
  const url = `${env('ROADS_URL')}/v1/routematrix?apiKey=${env('ROADS_KEY') ?? ''}`;
  const response = await askPatiently(url, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    signal,
    body: JSON.stringify({ mode: 'drive', sources: located(from), targets: located(to) }),
  });
  if (!response.ok) throw new Error(`The provider of roads answered ${response.status}`);
  const { sources_to_targets: rows } = Matrix.parse(await response.json());
  return from.flatMap((from_point, i) =>
    to.flatMap((to_point, j) => {
      const { distance, time } = rows[i]?.[j] ?? {};
      if (from_point === to_point || typeof distance !== 'number' || typeof time !== 'number') return [];
      if (!isPlausible({ from_point, to_point }, distance)) return [];
      return { from_point, to_point, metres: Math.round(distance), seconds: Math.round(time) };
    }),
  );
}

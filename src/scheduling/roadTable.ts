import { getClient } from '@/core/backend/state';
import { logger } from '@/core/logging/logger';
import { isNetReachable, withTimeout } from '@/core/net';
import { network } from '@/platform/network';
import type { MapPoint } from './mapPoint';

/** How long the drives between some points take. */
export interface RoadTable {
  /** Seconds from point to point, a row for each start. Unknown drives are null or missing. */
  durations: (number | null)[][];
  distances: (number | null)[][] | null;
  /** Drives that are known; at least one */
  knownPairs: number;
  fetchedElements: number;
  /** The business has used up the month's look-ups. */
  budgetHit: boolean;
}

interface TableAnswer {
  success: boolean;
  durations: RoadTable['durations'];
  distances: RoadTable['distances'];
  meta: Partial<{
    enabled: boolean;
    reason: string;
    known_pairs: number;
    fetched_elements: number;
    cached_elements: number;
    budget_hit: boolean;
  }>;
}

export const ROAD_TIMES_CAPPED = 'road_times_capped';
export const ROAD_TIMES_UNAVAILABLE = 'road_times_unavailable';

export const MOST_POINTS = 60;
const TABLE_MS = 9000;
const LEGS_MS = 20_000;
const PAUSE_MS = 30 * 60_000;

/** When to ask again, after the server offered no roads */
let pausedUntil = 0;

export const resetRoadTableMemo = (): void => void (pausedUntil = 0);

/**
 * The drives between all points; null if they are unavailable. With `requireRoads` it throws instead, unless the server
 * offers no roads at all.
 */
export async function fetchRoadTable(
  points: readonly MapPoint[],
  { requireRoads = false } = {},
): Promise<RoadTable | null> {
  if (points.length < 2 || Date.now() < pausedUntil) return null;
  const unavailable = (): null => {
    if (requireRoads) throw new Error(ROAD_TIMES_UNAVAILABLE);
    return null;
  };
  if (points.length > MOST_POINTS || !(await isOnline())) return unavailable();

  try {
    const { success, durations, distances, meta = {} } = await askServer<TableAnswer>({ points }, TABLE_MS);
    if (success !== true) throw new Error('road_response_failed');
    if (meta.enabled === false && meta.reason === 'disabled') {
      pausedUntil = Date.now() + PAUSE_MS;
      return null;
    }
    if (!isListOf(durations, points.length)) throw new Error('road_response_shape');

    const [knownPairs, fetchedElements, cachedElements] = [
      meta.known_pairs,
      meta.fetched_elements,
      meta.cached_elements,
    ].map((count) => Number(count) || 0) as [number, number, number];
    if (!knownPairs) {
      if (requireRoads && meta.budget_hit === true) throw new Error(ROAD_TIMES_CAPPED);
      return unavailable();
    }
    const budgetHit = Boolean(meta.budget_hit);
    logger.logEvent('road_table_fetched', {
      points: points.length,
      known_pairs: knownPairs,
      fetched_elements: fetchedElements,
      cached_elements: cachedElements,
      budget_hit: budgetHit,
    });
    const isTable =
      isListOf(distances, points.length) && distances.every((row) => isListOf(row, points.length));
    return { durations, distances: isTable ? distances : null, knownPairs, fetchedElements, budgetHit };
  } catch (error) {
    if (error instanceof Error && error.message === ROAD_TIMES_CAPPED) throw error;
    logFailure('road_table_failed', points, error);
    return unavailable();
  }
}

/**
 * The metres by road from each point to the next, null for a leg without a road. Returns null if the distances are
 * unavailable.
 */
export async function fetchLegDistances(points: readonly MapPoint[]): Promise<(number | null)[] | null> {
  if (points.length < 2 || points.length > MOST_POINTS || !(await isOnline())) return null;
  try {
    const answer = await askServer<LegsAnswer>({ mode: 'legs', points }, LEGS_MS);
    if (answer.success !== true || !isListOf(answer.legs, points.length - 1)) return null;
    return answer.legs.map((leg) => (isDistance(leg?.metres) ? leg.metres : null));
  } catch (error) {
    logFailure('road_legs_failed', points, error);
    return null;
  }
}

interface LegsAnswer {
  success: boolean;
  legs: ({ metres?: number | null } | null)[];
}

async function askServer<Answer>(
  { points, ...mode }: { points: readonly MapPoint[]; mode?: 'legs' },
  ms: number,
): Promise<Partial<Answer>> {
  const body = { ...mode, points: points.map(({ lat, lng }) => ({ lat, lng })) };
  const call = getClient().functions.invoke<unknown>('road-distances', { body });
  const { data, error } = await withTimeout(call, ms);
  if (error) throw error;
  return ((typeof data === 'string' ? JSON.parse(data) : data) ?? {}) as Partial<Answer>;
}

const isOnline = (): Promise<boolean> => network.read().then(isNetReachable, () => true);

const isListOf = <Item>(value: Item[] | null | undefined, length: number): value is Item[] =>
  Array.isArray(value) && value.length === length;

const isDistance = (metres: unknown): metres is number => Number.isFinite(metres) && Number(metres) >= 0;

function logFailure(event: string, points: readonly MapPoint[], error: unknown): void {
  const text = error instanceof Error ? error.message : String(error);
  logger.logEvent(event, { points: points.length, error: text.slice(0, 120) });
}

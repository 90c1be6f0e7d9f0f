import { findBackendClient, getClient, getClientRegion, getClientRevision } from '@/core/backend/state';
import { getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { isNetReachable, withTimeout } from '@/core/net';
import { sha256 } from '@/platform/hash';
import { network } from '@/platform/network';
import { mapPointKey, validMapPoint, type MapPoint } from './mapPoint';
import { keepRoads, readKeptRoads } from './keptRoads';

/** The roads of a run, for its map. */
export interface RoadGeometry {
  /** "disabled" while the backend offers no roads; "unavailable" after any other failure. */
  status: 'ready' | 'disabled' | 'unavailable';
  /** The road from each point of the run to the next; empty if there is none. */
  legs: MapPoint[][];
}

const UNAVAILABLE: RoadGeometry = { status: 'unavailable', legs: [] };

const MOST_POINTS = 61;
const MOST_ROAD_POINTS = 6000;
const CALL_MS = 25_000;
const READY_MS = 24 * 60 * 60_000;
const OTHERWISE_MS = 60_000;
const KEPT_IN_MEMORY = 12;

/** Oldest first */
const memory = new Map<string, { at: number; geometry: RoadGeometry }>();

interface RunningRequest {
  answer: Promise<RoadGeometry>;
  /** One for each caller; undefined for a caller who can't cancel. */
  signals: (AbortSignal | undefined)[];
}
const running = new Map<string, RunningRequest>();

/** Roads are kept apart by backend, business and member. */
const routeGeometryScope = (): string =>
  [getClientRegion(), getCachedBusinessId(), getCachedUserId()].join(':');

export const routeGeometryKey = (points: readonly MapPoint[]): string =>
  `${routeGeometryScope()}:${points.map(mapPointKey).join('|')}`;

/** Whether `legs` are the roads of a run with `count` points. */
const validGeometry = (legs: unknown, count: number): legs is MapPoint[][] =>
  Array.isArray(legs) &&
  legs.length === count - 1 &&
  legs.every((leg) => Array.isArray(leg) && leg.length !== 1 && leg.every(validMapPoint)) &&
  legs.flat().length <= MOST_ROAD_POINTS;

/**
 * The roads of a run. Callers with the same run share one request, which goes on while one of them still
 * wants it. `force` asks again after a failure. Never fails.
 */
export async function loadRoadGeometry(
  points: readonly MapPoint[],
  force = false,
  signal?: AbortSignal,
): Promise<RoadGeometry> {
  const isSignedIn = getClientRegion() && getCachedBusinessId() && getCachedUserId();
  const isRun = points.length >= 2 && points.length <= MOST_POINTS && points.every(validMapPoint);
  if (signal?.aborted || !isSignedIn || !isRun) return UNAVAILABLE;

  const key = routeGeometryKey(points);
  const kept = memory.get(key);
  if (kept) {
    const isReady = kept.geometry.status === 'ready';
    const age = Date.now() - kept.at;
    if (isReady ? age < READY_MS : age < OTHERWISE_MS && !force) return kept.geometry;
  }

  const isSameSession = sessionCheck();
  const requestKey = `${getClientRevision()}:${key}`;
  const request = running.get(requestKey) ?? start(requestKey, key, points, isSameSession);
  request.signals.push(signal);
  const geometry = await request.answer;
  return signal?.aborted || !isSameSession() ? UNAVAILABLE : geometry;
}

/** Returns a function that tells whether the same member is still signed in to the same backend. */
function sessionCheck(): () => boolean {
  const session = () => [routeGeometryScope(), getClientRevision(), findBackendClient()];
  const before = session();
  return () => session().every((part, index) => part === before[index]);
}

function start(
  requestKey: string,
  key: string,
  points: readonly MapPoint[],
  isSameSession: () => boolean,
): RunningRequest {
  const signals: RunningRequest['signals'] = [];
  const isWanted = () => isSameSession() && signals.some((signal) => !signal?.aborted);

  async function run(): Promise<RoadGeometry> {
    const geometry = await findRoads(key, points, isSameSession, isWanted).catch(() => UNAVAILABLE);
    running.delete(requestKey);
    if (!isWanted()) return UNAVAILABLE;
    memory.delete(key);
    memory.set(key, { at: Date.now(), geometry });
    for (const oldest of [...memory.keys()].slice(0, -KEPT_IN_MEMORY)) memory.delete(oldest);
    return geometry;
  }
  const request = { answer: run(), signals };
  running.set(requestKey, request);
  return request;
}

async function findRoads(
  key: string,
  points: readonly MapPoint[],
  isSameSession: () => boolean,
  isWanted: () => boolean,
): Promise<RoadGeometry> {
  const name = await sha256(key);
  const kept = await readKeptRoads(name, Date.now() - READY_MS);
  if (validGeometry(kept, points.length)) return { status: 'ready', legs: kept };

  const isReachable = isNetReachable(await network.read());
  if (!isReachable || !isWanted()) return UNAVAILABLE;
  const call = getClient().functions.invoke<Partial<Answer> | null>('road-distances', {
    body: { points, mode: 'geometry' },
  });
  const { data, error } = await withTimeout(call, CALL_MS);
  if (!isSameSession() || error || data?.success !== true) return UNAVAILABLE;
  if (data.enabled === false && data.reason === 'disabled') return { status: 'disabled', legs: [] };
  if (!validGeometry(data.legs, points.length)) return UNAVAILABLE;
  void keepRoads(name, data.legs, isSameSession);
  return { status: 'ready', legs: data.legs };
}

interface Answer {
  success: boolean;
  enabled: boolean;
  reason: string;
  legs: unknown;
}

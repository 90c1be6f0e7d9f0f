import { withTimeout } from '@/core/net';
import { fences } from '@/platform/fences';
import { storage } from '@/platform/storage';
import { randomUuid } from '@/platform/uuid';
import { autoTimerRegionCap } from '@/utils/mileage/jobFences';
import { readOwnEvents, visitsFromEvents } from '../eventQueue';
import { AUTOTIMER_RULES } from '@/jobs/times/timerRules';
import { currentScope } from '../store/lists';
import { autoTimerDeliverySafe } from './permission';
import type { FenceTarget } from './targets';

export const FENCE_TASK = 'tavrel-autotimer-geofence';
const REGISTRATION_KEY = 'AUTOTIMER_REGISTRATION_V2';
/** Change this when the fences' ids get other parts, or parts with another meaning. */
const VERSION = 'v2';
const ANSWER_MS = 5000;

/**
 * Sets fences around these jobs for the signed-in worker, in place of all earlier ones. Returns whether it succeeded.
 */
export async function syncGeofences(targets: readonly FenceTarget[]): Promise<boolean> {
  if (!fences) return false;
  if (!(await autoTimerDeliverySafe())) {
    await stopGeofencing();
    return false;
  }
  const scope = currentScope();
  if (!scope) return false;
  if (!targets.length) {
    await stopGeofencing(); // a phone refuses an empty list
    return true;
  }
  const registration = randomUuid();
  try {
    const watched = targets.slice(0, await autoTimerRegionCap()).map(({ jobId, lat, lng }) => ({
      id: [VERSION, registration, jobId].join(':'),
      latitude: lat,
      longitude: lng,
      radius: AUTOTIMER_RULES.geofenceRadiusM,
    }));
    await storage.set(REGISTRATION_KEY, [registration, scope.user, scope.business].join(':'));
    await fences.watch(FENCE_TASK, watched);
    return true;
  } catch {
    return false;
  }
}

export async function stopGeofencing(): Promise<boolean> {
  await storage.remove(REGISTRATION_KEY).catch(() => {});
  try {
    await fences?.stop(FENCE_TASK);
    return true;
  } catch {
    return false;
  }
}

/** Whether the system still watches our fences. Null if it doesn't answer. */
export const geofencesRegistered = async (): Promise<boolean | null> =>
  fences &&
  withTimeout(fences.watched(FENCE_TASK), ANSWER_MS).then(
    ({ length }) => length > 0,
    () => null,
  );

/**
 * The watched jobs where the worker is right now. Even a job that was moved to another day or member must stay watched,
 * or the phone misses the worker's departure.
 */
export async function occupiedTargets(): Promise<FenceTarget[]> {
  const scope = currentScope();
  if (!scope || !fences) return [];
  const { user, business } = scope;
  const now = Date.now();
  const { logs } = await visitsFromEvents(await readOwnEvents(user, business), user, now);
  const open = logs.filter(({ departedAt }) => !departedAt);
  if (!open.length) return [];
  const watched = await withTimeout(fences.watched(FENCE_TASK), ANSWER_MS).catch(() => []);
  const targets = await Promise.all(
    watched.map(async ({ id, latitude: lat, longitude: lng }) => {
      const jobId = (await jobOfFence(id))?.jobId;
      return jobId && open.some((stay) => stay.jobId === jobId) ? { jobId, lat, lng } : [];
    }),
  );
  return targets.flat();
}

export interface FencedJob {
  jobId: string;
  workerId: string;
  businessId: string;
  /** The id of the set of fences. */
  watch: string;
}

/** The job that a fence stands for, and its worker. Null for a fence of an earlier registration. */
export async function jobOfFence(fenceId: string): Promise<FencedJob | null> {
  const [version, registration, jobId, ...unknown] = fenceId.split(':');
  const [current, workerId, businessId] = ((await storage.get(REGISTRATION_KEY)) ?? '').split(':');
  if (version !== VERSION || !jobId || unknown.length || !workerId || !businessId) return null;
  return current && registration === current ? { jobId, workerId, businessId, watch: current } : null;
}

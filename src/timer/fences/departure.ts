import { withTimeout } from '@/core/net';
import type { BackgroundLocation, Fix } from '@/platform/backgroundLocation/types';
import type { Fence } from '@/platform/fences/types';
import { haversineM } from '@/scheduling/route';

// A fence may report a departure while the worker is still on site. The phone's position tells whether they have left.

const OLDEST_FIX_MS = 60_000;
/** A worker who is this far outside the fence has left. */
const CLEAR_M = 250;
/** In metres per second. Nobody moves so fast while working on site. */
const DRIVING_SPEED = 7;
const DRIVING_ACCURACY_M = 100;
const DRIVING_LEAD_MS = 20_000;
const UNKNOWN_ACCURACY_M = 1000;
/** With less time left, a measurement isn't worth beginning. */
const LEAST_MEASURING_MS = 300;

type Circle = Omit<Fence, 'id'>;

export interface DepartureProof {
  proven: boolean;
  how: 'clear' | 'driving' | 'near' | 'no_fix';
  /** From the fence's middle, in metres. */
  distance?: number;
  accuracy?: number;
  speed?: number;
  ageMs?: number;
}

const NO_FIX: DepartureProof = { proven: false, how: 'no_fix' };

/** `exitTime` is when the fence reported the departure, in milliseconds. */
export async function proveDeparture(
  location: Pick<BackgroundLocation, 'lastFix' | 'currentFix'>,
  fence: Circle,
  budgetMs: number,
  exitTime: number,
): Promise<DepartureProof> {
  if (budgetMs <= 0) return NO_FIX;
  const limit = Date.now() + budgetMs;
  const left = () => limit - Date.now();

  async function judge(search: Promise<Fix | null>): Promise<DepartureProof> {
    const fix = await withTimeout(search, left()).catch(() => null);
    return left() < 0 ? NO_FIX : judgeDeparture(fix, fence, Date.now(), exitTime);
  }
  const last = await judge(location.lastFix(OLDEST_FIX_MS));
  if (last.proven || left() <= LEAST_MEASURING_MS) return last;
  const current = await judge(location.currentFix());
  return current.how === 'no_fix' ? last : current;
}

export function judgeDeparture(
  fix: Fix | null,
  fence: Circle,
  now: number,
  exitTime: number,
): DepartureProof {
  const isUsable = fix && Number.isFinite(fix.latitude) && Number.isFinite(fix.longitude);
  if (!isUsable || now - fix.timestamp > OLDEST_FIX_MS) return NO_FIX;

  const accuracy = measured(fix.accuracy) ?? UNKNOWN_ACCURACY_M;
  const speed = measured(fix.speed);
  const distance = Math.round(haversineM(pointOf(fix), pointOf(fence)));
  const beyond = distance - accuracy - fence.radius;
  const isDriving =
    speed !== undefined &&
    speed >= DRIVING_SPEED &&
    accuracy <= DRIVING_ACCURACY_M &&
    beyond > 0 &&
    fix.timestamp >= exitTime - DRIVING_LEAD_MS;
  const how = beyond > CLEAR_M ? 'clear' : isDriving ? 'driving' : 'near';
  return {
    proven: how !== 'near',
    how,
    distance,
    accuracy: Math.round(accuracy),
    ...(speed !== undefined && { speed: Math.round(speed * 10) / 10 }),
    ageMs: Math.max(now - fix.timestamp, 0),
  };
}

/** iPhones report a negative value for what they could not measure. */
const measured = (value: number | null): number | undefined =>
  Number.isFinite(value) && value! >= 0 ? value! : undefined;

const pointOf = ({ latitude, longitude }: Pick<Circle, 'latitude' | 'longitude'>) => ({
  lat: latitude,
  lng: longitude,
});

import { backgroundLocation } from '@/platform/backgroundLocation';
import { fences } from '@/platform/fences';
import { storage } from '@/platform/storage';
import type { MapPoint } from '@/scheduling/mapPoint';
import { haversineM } from '@/scheduling/route';
import { START_FENCE_KEY, withRecorderLock } from '../recorderKeys';
import { fenceKey, type Side } from '../recorderRules';
import { fenceAround, START_FENCE_TASK, startFenceLost } from './nativeTasks';
import { changeState } from './store';

const RADIUS_M = 150;
const OLDEST_FIX_MS = 120_000;
const WORST_ACCURACY_M = 100;

const START = fenceKey('start', 'start');

/** Sets the fence around the start point, unless it stands there already. */
export async function watchStart(start: MapPoint): Promise<void> {
  if (!fences) return;
  const mark = markOf(start);
  if ((await storage.get(START_FENCE_KEY)) === mark && !(await startFenceLost())) return;
  // A new fence reports at once on which side the phone is. With an outdated side in store, the report would count as a
  // crossing.
  if (!(await storeSide(await findSide(start)))) return;
  await storage.remove(START_FENCE_KEY);
  await fences.watch(START_FENCE_TASK, [fenceAround('mileage-start', start, RADIUS_M)]);
  await storage.set(START_FENCE_KEY, mark);
}

const markOf = ({ lat, lng }: MapPoint): string => [lat.toFixed(5), lng.toFixed(5), RADIUS_M].join();

/** Null when the phone can't tell. */
async function findSide(start: MapPoint): Promise<Side | null> {
  const fix = await backgroundLocation?.lastFix(OLDEST_FIX_MS).catch(() => null);
  const accuracy = fix?.accuracy ?? WORST_ACCURACY_M;
  if (!fix || accuracy > WORST_ACCURACY_M) return null;
  const metres = haversineM({ lat: fix.latitude, lng: fix.longitude }, start);
  if (metres + accuracy <= RADIUS_M) return 'inside';
  return metres - accuracy > RADIUS_M ? 'outside' : null;
}

/** Returns false if the storage fails. */
const storeSide = async (side: Side | null): Promise<boolean> =>
  !!(await withRecorderLock(() =>
    changeState(({ sides }) => {
      const { [START]: _before, ...others } = sides;
      return { answer: true, next: { sides: side ? { ...others, [START]: side } : others } };
    }),
  ));

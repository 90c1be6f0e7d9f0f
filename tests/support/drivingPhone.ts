import 'fake-indexeddb/auto';
import { playedDrive, settle } from './playedDrive.ts';
import { afterEach, beforeEach, vi } from 'vitest';
import {
  clearAllAuthCaches,
  setCachedCountry,
  setCachedRole,
  setCachedUserId,
  whenAuthCachePersisted,
} from '@/core/identity';
import type { Fix } from '@/platform/backgroundLocation/types';
import { fences } from '@/platform/fences';
import { locationUpdates } from '@/platform/locationUpdates';
import type { Kept } from '@/platform/simulatedPhone/kept';
import { storage } from '@/platform/storage';
import type { MapPoint } from '@/scheduling/mapPoint';
import { toLocationFix } from '@/utils/mileage/geo';
import { armMileageRecorder, setRecorderOptedIn } from '@/utils/mileage/recorder/control';
import { onMileageFence, onRecorderLocations, onRecorderResume } from '@/utils/mileage/recorder/handlers';
import {
  RECORDER_KEEPER_TASK,
  RECORDER_TASK,
  RESUME_FENCE_TASK,
  START_FENCE_TASK,
} from '@/utils/mileage/recorder/nativeTasks';

const METRES_PER_DEGREE = 111_195;
const JOB_FENCES = 'job fences';

/** So many metres north of the owner's start point */
export const placeAt = (metres: number): MapPoint => ({ lat: metres / METRES_PER_DEGREE, lng: 20 });

const kept = (part: 'updates' | 'fences') => JSON.parse(localStorage.getItem(`phone.${part}`) ?? '{}');

/**
 * An owner's phone in Brisbane at 6 in the morning. It stands at the start point, and each test finds the recorder
 * switched on and armed. Call it at the top of the file.
 */
export function drivingPhone() {
  const { standAt, driveTo, wait } = playedDrive(placeAt);

  const signIn = async (user: string, role = 'admin') => {
    clearAllAuthCaches();
    setCachedUserId(user);
    setCachedRole(role);
    setCachedCountry('AU');
    await whenAuthCachePersisted();
  };

  const allow = (location: Kept['location']) =>
    localStorage.setItem('phone.location', JSON.stringify({ isAsked: true, ...location }));

  const arm = async (start: MapPoint | null = placeAt(0)) => {
    await armMileageRecorder({ date: '2025-04-10', tz: 'Australia/Brisbane', start, km: true });
    await settle();
  };

  beforeEach(async () => {
    vi.restoreAllMocks();
    vi.useFakeTimers({
      now: Date.parse('2025-04-09T20:00:00Z'),
      toFake: ['Date', 'setInterval', 'clearInterval'],
    });
    await storage.remove(...(await storage.keys()));
    localStorage.clear();
    allow({});
    listen();
    standAt(0);
    await signIn('ann');
    await setRecorderOptedIn(true);
    await arm();
  });
  afterEach(() => void vi.useRealTimers());

  return {
    signIn,
    arm,
    allow,
    /** The recorder's tasks that the phone runs now, such as "ready" */
    running: () =>
      [...Object.keys(kept('updates')), ...Object.keys(kept('fences'))]
        .filter((task) => task !== JOB_FENCES)
        .map((task) => task.replace('tavrel-mileage-', ''))
        .join(', '),
    /** The job timer sets fences around jobs, by their distance from the start point. */
    book: async (jobs: Record<string, number>) => {
      await fences!.watch(
        JOB_FENCES,
        Object.entries(jobs).map(([id, distance]) => {
          const { lat, lng } = placeAt(distance);
          return { id, latitude: lat, longitude: lng, radius: 150 };
        }),
      );
      await settle();
    },
    driveTo,
    wait,
  };
}

const isoNow = () => new Date().toISOString();

function listen() {
  const take = (fixes: Fix[]) => onRecorderLocations(fixes.map(toLocationFix), Date.now());
  locationUpdates!.onFixes(RECORDER_KEEPER_TASK, take);
  locationUpdates!.onFixes(RECORDER_TASK, take);
  fences!.onCrossing(START_FENCE_TASK, async ({ type }) => {
    await onMileageFence({ kind: 'start', ref: 'start', type, at: isoNow() });
  });
  fences!.onCrossing(RESUME_FENCE_TASK, async ({ type }) => {
    if (type === 'exit') await onRecorderResume(isoNow());
  });
  fences!.onCrossing(JOB_FENCES, async ({ type, fence }) => {
    await onMileageFence({ kind: 'job', ref: fence.id, type, at: isoNow() });
  });
}

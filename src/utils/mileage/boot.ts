import { onAuthCachesCleared } from '@/core/identity';
import type { Fix } from '@/platform/backgroundLocation/types';
import { fences } from '@/platform/fences';
import { locationUpdates } from '@/platform/locationUpdates';
import { subscribeJobTimerWrites } from '@/timer/jobTimerWrites';
import { runMileageMaintenance } from './backgroundMaintenance';
import { markMileageTodayDirty } from './dirtyDays';
import { handMileageFencesTo } from './fenceInbox';
import { toLocationFix } from './geo';
import { mayRecord } from './recorder/armed';
import { recorderSignOut, sweepRecorder } from './recorder/control';
import { isRecorderInBuild } from './recorder/gate';
import { onMileageFence, onRecorderLocations, onRecorderResume } from './recorder/handlers';
import {
  RECORDER_KEEPER_TASK,
  RECORDER_TASK,
  RESUME_FENCE_TASK,
  START_FENCE_TASK,
  stopRecorderNativeTasks,
} from './recorder/nativeTasks';
import { snapshotLegacyRecorderOwner } from './recorderKeys';

/** How long the app may work after each report of the phone's position */
const AWAKE_MS = 12_000;

let isSubscribed = false;

/** Call it while the app's code loads: a drive may have started the app. Never throws. */
export function mileageBoot(): void {
  if (!isRecorderInBuild()) return;
  snapshotLegacyRecorderOwner();
  if (!isSubscribed) {
    isSubscribed = true;
    handMileageFencesTo((event) => onMileageFence({ kind: 'job', ...event }));
    onAuthCachesCleared(() => void recorderSignOut());
    subscribeJobTimerWrites(() => void markMileageTodayDirty());
  }
  try {
    followPhone();
  } catch {
    // The rest of the app must start all the same.
  }
  void sweepRecorder();
}

function followPhone(): void {
  if (!locationUpdates || !fences) return;
  locationUpdates.onFixes(RECORDER_KEEPER_TASK, async (fixes) => {
    const deadline = Date.now() + AWAKE_MS;
    // Call `followDrive` even without positions: if none come for a while, the recorder concludes that the phone stands
    // still.
    if (await mayRecord()) await followDrive(fixes, deadline);
    else await stopRecorderNativeTasks();
  });
  locationUpdates.onFixes(RECORDER_TASK, async (fixes) => {
    if (fixes.length) await followDrive(fixes, Date.now() + AWAKE_MS);
  });
  fences.onCrossing(RESUME_FENCE_TASK, async ({ type, isLate }) => {
    if (type === 'exit') await onRecorderResume(new Date().toISOString(), isLate);
  });
  fences.onCrossing(START_FENCE_TASK, async ({ type, isLate }) => {
    await onMileageFence({ kind: 'start', ref: 'start', type, at: new Date().toISOString(), isLate });
  });
}

async function followDrive(fixes: readonly Fix[], deadline: number): Promise<void> {
  await onRecorderLocations(fixes.map(toLocationFix), Date.now());
  await runMileageMaintenance(deadline);
}

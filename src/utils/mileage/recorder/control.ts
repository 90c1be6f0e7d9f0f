import { getAppState } from '@/platform/appState';
import { locationUpdates } from '@/platform/locationUpdates';
import { storage } from '@/platform/storage';
import type { MapPoint } from '@/scheduling/mapPoint';
import { refreshAutoTimer } from '@/timer/autoTimer';
import type { RecordedLeg } from '../dayPlan';
import { pruneStops } from '../phoneStops';
import {
  AUTO_TIMER_PENDING_KEY,
  claimRecorderData,
  currentRecorderOwner,
  isSameOwner,
  OLD_OPEN_TRIP_KEY,
  ownsRecorderData,
  pruneRecorderArchives,
  RECORDER_ARM_KEY,
  RECORDER_OPT_IN_KEY,
  RECORDER_SEEN_WORKING_KEY,
  RECORDER_STATE_KEY,
  FENCE_CAP_APPLIED_KEY,
  stillOwns,
  withRecorderLock,
} from '../recorderKeys';
import { MAX_OPEN_MS } from '../recorderRules';
import { isOwnArm, mayRecord, readArm, storeArm } from './armed';
import { errorDetail, noteRecorderDiag } from './diagnostics';
import { isRecorderInBuild, isRecorderOptedIn, recorderStatus } from './gate';
import {
  RECORDER_TASK,
  startKeeper,
  startRecording,
  stopRecorderNativeTasks,
  stopRecording,
  stopResumeFence,
  stopStartFence,
} from './nativeTasks';
import { pruneLegs, readLegs } from './recordedLegs';
import { clearRecorderSignedOut, markRecorderSignedOut, isRecorderSignedOut } from './signIn';
import { watchStart } from './startFence';
import { changeState, droppedTripEffects, loadState } from './store';

// Switches the recorder on and off, and keeps its data in order. Nothing of this may be called in the recorder's lock.

export interface RecorderDay {
  /** Today in the business's zone */
  date: string;
  tz: string;
  /** Where the owner's runs begin and end */
  start: MapPoint | null;
  /** Whether the business counts in kilometres */
  km: boolean;
}

/**
 * The switch stays as it is if the phone's data can't be assigned to the signed-in owner: check with
 * `isRecorderOptedIn`.
 */
export async function setRecorderOptedIn(on: boolean): Promise<void> {
  if (!(await claimOrStop())) return;
  await storage.set(RECORDER_OPT_IN_KEY, on ? '1' : '0');
  if (on) return;
  await storage.set(RECORDER_SEEN_WORKING_KEY, '0').catch(() => {});
  await storage.remove(AUTO_TIMER_PENDING_KEY).catch(() => {});
  await disarm();
}

/** Makes the recorder ready to record drives from this day on. */
export async function armMileageRecorder({ date, tz, start, km }: RecorderDay): Promise<void> {
  if (!(await claimOrStop())) return;
  if ((await recorderStatus()) !== 'ok' || !(await isRecorderOptedIn())) {
    await disarm();
    return;
  }
  await withRecorderLock(() => storeArm({ date, tz, km, owner: currentRecorderOwner() ?? undefined }));
  await prepareRecorderForeground();
  await makeRoomForFences();
  // What fails here is done when the recorder is armed again.
  await (start ? watchStart(start) : stopStartFence()).catch(() => {});
}

async function makeRoomForFences(): Promise<void> {
  if (await storage.get(FENCE_CAP_APPLIED_KEY).catch(() => null)) return;
  await refreshAutoTimer('settings');
  await storage.set(FENCE_CAP_APPLIED_KEY, '1').catch(() => {});
}

/**
 * Drops the open drive, and removes the recorder's fences. If the recorder is still switched on, `sides` keeps on which
 * side of each job's fence the phone is: the job timer may still watch these fences.
 */
async function disarm(): Promise<void> {
  await withRecorderLock(async () => {
    await storage.remove(RECORDER_ARM_KEY).catch(() => {});
    const isOn = await isRecorderOptedIn();
    const isStored = await changeState(({ open, sides: { start: _start, ...jobs } }) => ({
      answer: true,
      next: { open: null, handled: [], sides: isOn ? jobs : {}, ignored: [] },
      effects: open ? droppedTripEffects(open) : undefined,
    }));
    if (!isOn || !isStored) await removeState();
  });
  await stopRecorderNativeTasks();
  if (!(await storage.get(FENCE_CAP_APPLIED_KEY).catch(() => null))) return;
  await refreshAutoTimer('settings');
  await storage.remove(FENCE_CAP_APPLIED_KEY).catch(() => {});
}

const removeState = (): Promise<void> =>
  storage.remove(RECORDER_STATE_KEY, OLD_OPEN_TRIP_KEY).catch(() => {});

/** The drives of the last 14 days; none if they aren't the signed-in owner's */
export async function readRecordedLegs(now = Date.now()): Promise<RecordedLeg[]> {
  const owner = currentRecorderOwner();
  if (!(await stillOwns(owner))) return [];
  void sweepRecorder(now);
  const legs = await readLegs(now).catch(() => []);
  return (await stillOwns(owner)) ? legs : [];
}

/** Drops a drive whose end was missed, and what is too old. Never throws. */
export async function sweepRecorder(now = Date.now()): Promise<void> {
  await pruneRecorderArchives(now);
  await withRecorderLock(async () => {
    const isDropped = await changeState(({ open }) =>
      open && now - open.startedAt > MAX_OPEN_MS
        ? { answer: true, next: { open: null }, effects: droppedTripEffects(open) }
        : { answer: false },
    );
    if (isDropped && isRecorderInBuild()) await Promise.all([stopRecording(), stopResumeFence()]);
    await pruneLegs(now).catch(() => {}); // the next sweep tries again
    await pruneStops(now);
  }).catch(() => {});
}

/** Makes the app ready to record. Android allows that only while the app is in the foreground. Never throws. */
export async function prepareRecorderForeground(): Promise<void> {
  if (!isRecorderInBuild() || getAppState() !== 'active' || !(await claimOrStop())) return;
  await withRecorderLock(async () => {
    try {
      if (await mayRecord()) await startNativeTasks();
    } catch (failure) {
      await noteRecorderDiag({ via: 'arm', outcome: 'start_failed', detail: errorDetail(failure) });
    }
  });
}

async function startNativeTasks(): Promise<void> {
  // The keeper task shows a notice. If the recording shows one too, stop the recording: `startRecording` starts it
  // again without a notice.
  if ((await locationUpdates?.running(RECORDER_TASK))?.hasNotice) await stopRecording();
  if (getAppState() !== 'active') return;
  await startKeeper();
  await noteRecorderDiag({ via: 'arm', outcome: 'started' });
  const { open } = (await loadState()).state;
  if (open && !open.paused) await startRecording();
}

/** Assigns the phone's recordings to the signed-in owner. Returns false if that fails: then nothing may be recorded. */
export const claimRecorderForSession = (): Promise<boolean> =>
  withRecorderLock(async () => {
    const isTakeover = !(await ownsRecorderData());
    if (isTakeover) await stopRecorderNativeTasks();
    if (!(await claimRecorderData())) return false;
    // `makeRoomForFences` does nothing while this key is stored. But this owner's job timer may already use all of the
    // phone's fences, and must leave some to the recorder.
    if (isTakeover) await storage.remove(FENCE_CAP_APPLIED_KEY);

    const owner = currentRecorderOwner();
    const arm = await readArm();
    if (owner && arm && !isOwnArm(arm)) await storeArm({ ...arm, owner });
    if (!isSameOwner(owner, currentRecorderOwner())) return false;
    clearRecorderSignedOut();
    return true;
  }).catch(() => false);

const claimOrStop = async (): Promise<boolean> => {
  const isClaimed = await claimRecorderForSession();
  if (!isClaimed) await recorderSignOut();
  return isClaimed;
};

/**
 * Stops recording, and drops the open drive. The recorder stays switched on for when its owner is back. Never throws.
 */
export async function recorderSignOut(): Promise<void> {
  markRecorderSignedOut();
  await withRecorderLock(async () => {
    if (!isRecorderSignedOut()) return; // an owner has signed in meanwhile
    await stopRecorderNativeTasks();
    // Forget the `sides`: until the next sign-in, nobody notices when the phone crosses a fence.
    const isStored = await changeState(({ open, sides }) =>
      open || Object.keys(sides).length
        ? {
            answer: true,
            next: { open: null, sides: {} },
            effects: open ? droppedTripEffects(open) : undefined,
          }
        : { answer: true },
    );
    if (!isStored) await removeState();
  }).catch(() => {});
}

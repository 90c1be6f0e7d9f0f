import { withTimeout } from '@/core/net';
import { t } from '@/i18n/messages';
import { fences } from '@/platform/fences';
import type { Fence } from '@/platform/fences/types';
import { locationUpdates } from '@/platform/locationUpdates';
import { storage } from '@/platform/storage';
import type { MapPoint } from '@/scheduling/mapPoint';
import { START_FENCE_KEY } from '../recorderKeys';
import { RECORDER_RULES, STOP_RULES } from '../recorderRules';
import { errorDetail, noteRecorderDiag, type RecorderDiag } from './diagnostics';
import { isRecorderOwnerSignedIn } from './signIn';

// The phone keeps these task names when the app is updated: don't change them.

/** Reports where the phone is, every few seconds of a drive. */
export const RECORDER_TASK = 'tavrel-mileage-recorder';
/** Keeps the app ready to record. */
export const RECORDER_KEEPER_TASK = 'tavrel-mileage-ready';
/** Watches the place where the owner's runs begin and end. */
export const START_FENCE_TASK = 'tavrel-mileage-start-fence';
/** Watches the place where the phone stands still during a drive. */
export const RESUME_FENCE_TASK = 'tavrel-mileage-resume-fence';

const KEEPER_MS = 60_000;

/** On Android, this shows a notice. Call it only while the app is in front. */
export async function startKeeper(): Promise<void> {
  await locationUpdates?.start(RECORDER_KEEPER_TASK, {
    accuracy: 'low',
    everyMs: KEEPER_MS,
    gatherMs: KEEPER_MS,
    notice: { title: t('mileage.recorderReadyTitle'), body: t('mileage.recorderReadyBody') },
  });
}

/**
 * Returns whether the drive is being recorded now. `cause`: the phone's report that led to this, for the diagnostics.
 * Call it in the recorder's lock.
 */
export async function startRecording(cause?: {
  via: RecorderDiag['via'];
  eventAtMs: number;
}): Promise<boolean> {
  const note = async (outcome: RecorderDiag['outcome'], detail?: string) => {
    if (cause) await noteRecorderDiag({ via: cause.via, outcome, detail }, cause.eventAtMs);
  };
  if (!locationUpdates || !(await isRecorderOwnerSignedIn())) return false;
  try {
    if (!(await locationUpdates.running(RECORDER_KEEPER_TASK))) {
      await note('start_failed', 'android_service_not_armed');
      return false;
    }
    await locationUpdates.start(RECORDER_TASK, {
      accuracy: 'high',
      everyMs: RECORDER_RULES.androidTimeIntervalMs,
      isDriving: true,
    });
    await note('started');
    return true;
  } catch (failure) {
    await note('start_failed', errorDetail(failure));
    return false;
  }
}

export const stopRecording = async (): Promise<void> => locationUpdates?.stop(RECORDER_TASK).catch(() => {});

export const fenceAround = (id: string, { lat, lng }: MapPoint, radius: number): Fence => ({
  id,
  latitude: lat,
  longitude: lng,
  radius,
});

export const startResumeFence = async (spot: MapPoint): Promise<void> =>
  fences?.watch(RESUME_FENCE_TASK, [fenceAround('mileage-resume', spot, STOP_RULES.radiusM)]).catch(() => {});

export const stopResumeFence = async (): Promise<void> => fences?.stop(RESUME_FENCE_TASK).catch(() => {});

/** Removes the stored place first: with a stored place but no fence, `startFenceLost` returns true. */
export async function stopStartFence(): Promise<void> {
  await storage.remove(START_FENCE_KEY).catch(() => {});
  await fences?.stop(START_FENCE_TASK).catch(() => {});
}

export async function startFenceLost(): Promise<boolean> {
  try {
    if (!fences || !(await storage.get(START_FENCE_KEY))) return false;
    return !(await withTimeout(fences.watched(START_FENCE_TASK))).length;
  } catch {
    return false; // no answer
  }
}

/** Never throws. */
export async function stopRecorderNativeTasks(): Promise<void> {
  const stopKeeper = locationUpdates?.stop(RECORDER_KEEPER_TASK).catch(() => {});
  await Promise.all([stopRecording(), stopKeeper, stopStartFence(), stopResumeFence()]);
}

import type { MapPoint } from '@/scheduling/mapPoint';
import type { RecordedLeg } from '../dayPlan';

// None of these may be called in the recorder's lock.

export interface RecorderDay {
  /** Today in the business's zone */
  date: string;
  tz: string;
  /** Where the owner's runs begin and end */
  start: MapPoint | null;
  /** Whether the business counts in kilometres */
  km: boolean;
}

/** Does nothing when the phone's data can't be made the signed-in owner's: read the switch back. */
export async function setRecorderOptedIn(_on: boolean): Promise<void> {
  throw new Error('not built yet');
}

/** From this day on, until the recorder is switched off */
export async function armMileageRecorder(_day: RecorderDay): Promise<void> {
  throw new Error('not built yet');
}

/** Those of the last 14 days; none when they aren't the signed-in owner's */
export async function readRecordedLegs(_now = Date.now()): Promise<RecordedLeg[]> {
  throw new Error('not built yet');
}

/** Drops a drive whose end was missed, and what is too old. Never throws. */
export async function sweepRecorder(_now = Date.now()): Promise<void> {
  throw new Error('not built yet');
}

/** Android lets an app begin to record only while it is in the foreground. Never throws. */
export async function prepareRecorderForeground(): Promise<void> {
  throw new Error('not built yet');
}

/** Makes the phone's recordings the signed-in owner's. False: they aren't, and nothing may be recorded. */
export async function claimRecorderForSession(): Promise<boolean> {
  throw new Error('not built yet');
}

/** Never throws. */
export async function recorderSignOut(): Promise<void> {
  throw new Error('not built yet');
}

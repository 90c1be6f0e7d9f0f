import type { LocationFix } from '../geo';
import type { CrossingType, RecorderFence } from '../recorderRules';

// What the phone reports in the background. None of these may be called in the recorder's lock.

export interface MileageFenceEvent extends RecorderFence {
  type: CrossingType;
  at: string;
}

/** False: keep the event and hand it over again later. */
export async function onMileageFence(_event: MileageFenceEvent): Promise<boolean> {
  throw new Error('not built yet');
}

export async function onRecorderLocations(_fixes: readonly LocationFix[], _now: number): Promise<void> {
  throw new Error('not built yet');
}

/** The phone has left the place where it stood still. */
export async function onRecorderResume(_at: string): Promise<void> {
  throw new Error('not built yet');
}

/** Whether the keeper's wake may go on: armed, switched on, allowed, and the signed-in owner's */
export async function mayRecord(): Promise<boolean> {
  throw new Error('not built yet');
}

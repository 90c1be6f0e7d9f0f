// The names under which the phone knows the recorder's work, also after the app was updated

/** Reports where the phone is, every few seconds of a drive. */
export const RECORDER_TASK = 'tavrel-mileage-recorder';
/** Keeps the app ready to record while there is no drive. */
export const RECORDER_KEEPER_TASK = 'tavrel-mileage-ready';
/** Watches the place where the owner's runs begin and end. */
export const START_FENCE_TASK = 'tavrel-mileage-start-fence';
/** Watches the place where the phone stands still during a drive. */
export const RESUME_FENCE_TASK = 'tavrel-mileage-resume-fence';

/** True when the phone has given up the fence around the start point. */
export async function startFenceLost(): Promise<boolean> {
  throw new Error('not built yet');
}

/** Never throws. */
export async function stopRecorderNativeTasks(): Promise<void> {
  throw new Error('not built yet');
}

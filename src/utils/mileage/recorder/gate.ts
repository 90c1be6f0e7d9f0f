/** Whether this build and this phone can record drives in the background. */
export type RecorderGate = 'flag_off' | 'binary_lacks' | 'no_permission' | 'ok';

/** For location all the time */
export type RecorderPermission = 'granted' | 'foreground_only' | 'denied' | 'unknown';

export async function recorderStatus(): Promise<RecorderGate> {
  throw new Error('not built yet');
}

/** Asks the user for location all the time. */
export async function requestRecorderPermission(): Promise<RecorderGate> {
  throw new Error('not built yet');
}

/** Asks the user nothing. */
export async function recorderPermissionState(): Promise<RecorderPermission> {
  throw new Error('not built yet');
}

/** The phone's own switch, for all apps */
export async function locationServicesOn(): Promise<boolean> {
  throw new Error('not built yet');
}

export async function isRecorderOptedIn(): Promise<boolean> {
  throw new Error('not built yet');
}

import { ownsRecorderData } from '../recorderKeys';

let isSignedOut = false;

/** Whether the recorder may work for the signed-in owner. Ask again after each wait. */
export const hasRecorderSession = async (): Promise<boolean> =>
  !isSignedOut && (await ownsRecorderData()) && !isSignedOut;

export const beginRecorderSession = (): void => void (isSignedOut = false);

/** At once, so that what is being recorded at that moment stops too */
export const endRecorderSession = (): void => void (isSignedOut = true);

/** False once somebody has signed in again */
export const isRecorderSignedOut = (): boolean => isSignedOut;

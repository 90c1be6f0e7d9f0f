import { ownsRecorderData } from '../recorderKeys';

let isSignedOut = false;

/** Whether the recorder may work for the signed-in owner. Ask again after each `await`. */
export const isRecorderOwnerSignedIn = async (): Promise<boolean> =>
  !isSignedOut && (await ownsRecorderData()) && !isSignedOut;

export const clearRecorderSignedOut = (): void => void (isSignedOut = false);

/** Call it before stopping the phone's tasks, or a report that is being handled could start them again. */
export const markRecorderSignedOut = (): void => void (isSignedOut = true);

export const isRecorderSignedOut = (): boolean => isSignedOut;

import { isNetReachable, withTimeout } from './net';
import { network } from '@/platform/network';

const STATE_MS = 8000;

const readState = () => withTimeout(network.read(), STATE_MS);

/** A state that isn't known counts as online: the call will tell. */
export const mayBeOnline = (): Promise<boolean> => readState().then(isNetReachable, () => true);

/** A state that isn't known counts as offline: the queue is the safe way. */
export async function readIsOnline(): Promise<boolean> {
  const state = await readState().catch(() => null);
  return state?.isInternetReachable ?? state?.isConnected ?? false;
}

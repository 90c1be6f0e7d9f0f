import { isNetReachable, withTimeout } from './net';
import { network } from '@/platform/network';

const STATE_MS = 8000;

const readState = () => withTimeout(network.read(), STATE_MS);

/** An unknown state counts as online: the request will show whether it is. */
export const mayBeOnline = (): Promise<boolean> => readState().then(isNetReachable, () => true);

/** An unknown state counts as offline: a new job can then be queued on the phone, and sent later. */
export async function readIsOnline(): Promise<boolean> {
  const state = await readState().catch(() => null);
  return state?.isInternetReachable ?? state?.isConnected ?? false;
}

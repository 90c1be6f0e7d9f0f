import { findClient, getRegionalUrl, sessionKeyOf } from '@/core/backend/state';
import { markUserSignOut } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { unregisterPushToken } from '@/messaging/push';
import { network } from '@/platform/network';
import { storage } from '@/platform/storage';

/** The user's own sign-out, of this device. The root leads to the sign-in once the client tells of it. */
export async function signOutByHand(source: string): Promise<void> {
  logger.logEvent('logout', { source });
  await unregisterPushToken();
  markUserSignOut();
  const { isConnected } = await network.read();
  // The client would first try for half a minute to refresh an expired session, and one who closes the app
  // meanwhile would still be signed in.
  if (isConnected === false) await storage.remove(sessionKeyOf(getRegionalUrl()));
  await findClient()?.auth.signOut({ scope: 'local' });
}

import { forgetSession } from '@/core/backend/client';
import { getClient } from '@/core/backend/state';
import { getCachedUserId, markUserSignOut } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { withTimeout } from '@/core/net';
import { unregisterPushToken } from '@/messaging/push/registration';

const CLIENT_MS = 2000;

/** Signs the user out at their request, on this device only. The root then shows the sign-in screen. */
export async function signOutByHand(source: string): Promise<void> {
  const userId = getCachedUserId();
  logger.logEvent('logout', { source });
  await unregisterPushToken();
  markUserSignOut();
  const client = getClient();
  try {
    await withTimeout(client.auth.signOut({ scope: 'local' }), CLIENT_MS);
  } catch {
    // The user has signed out in the meantime, or has signed in again, which replaces the client.
    if (getCachedUserId() !== userId || getClient() !== client) return;
    // Without a network, the client first tries for half a minute to refresh an expired session. A user who closes the
    // app meanwhile would still be signed in.
    await forgetSession();
  }
}

import type { Session } from '@supabase/supabase-js';
import { getClient, type BackendClient } from '@/core/backend/state';
import { logger } from '@/core/logging/logger';
import { dataOf, replyOf } from '@/core/net';

/** Has the backend keep what Apple gives each time that somebody signs in, and never again. Deleting the account ends it. */
export async function keepAppleSignIn(
  { functions }: BackendClient,
  { provider_refresh_token: token }: Session,
): Promise<void> {
  if (!token) return;
  try {
    await replyOf(functions.invoke('keep-apple-sign-in', { body: { token } }));
  } catch (error) {
    // Then whoever deletes the account reads how to end it themselves.
    logger.logEvent('apple_sign_in_not_kept', { reason: String(error).slice(0, 120) });
  }
}

/** Whether the user has to end "Sign in with Apple" themselves when they delete their account. */
export const appleStaysConnected = () => dataOf(getClient().rpc('apple_stays_connected'));

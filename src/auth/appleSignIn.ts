import type { Session } from '@supabase/supabase-js';
import { getClient, type BackendClient } from '@/core/backend/state';
import { logger } from '@/core/logging/logger';
import { dataOf, replyOf } from '@/core/net';

/**
 * Stores Apple's token in the backend, which needs it to end "Sign in with Apple" when the account is deleted. Apple
 * gives the token only at a sign-in.
 */
export async function saveAppleToken(
  { functions }: BackendClient,
  { provider_refresh_token: token }: Session,
): Promise<void> {
  if (!token) return;
  try {
    await replyOf(functions.invoke('keep-apple-sign-in', { body: { token } }));
  } catch (error) {
    // When the user deletes their account, the app tells them how to end "Sign in with Apple" themselves.
    logger.logEvent('apple_sign_in_not_kept', { reason: String(error).slice(0, 120) });
  }
}

/** Whether the user has to end "Sign in with Apple" themselves when they delete their account. */
export const checkAppleStaysConnected = () => dataOf(getClient().rpc('apple_stays_connected'));

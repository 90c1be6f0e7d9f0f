import { z } from 'zod';
import { getRegionalUrl, sessionKeyOf } from '@/core/backend/state';
import { getCachedUserId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { storage } from '@/platform/storage';

// Reads the session that the backend's client has stored on the device. The client itself can't return an expired
// session without a network, as it has to refresh it first.

const text = z.string().min(1).optional().catch(undefined);
const StoredSession = z.object({
  access_token: text,
  refresh_token: text,
  user: z.object({ id: text }).catch({ id: undefined }),
});
type StoredSession = z.infer<typeof StoredSession>;

const keyNow = () => sessionKeyOf(getRegionalUrl());

export async function readStoredSession(): Promise<StoredSession | null> {
  try {
    return StoredSession.parse(JSON.parse((await storage.get(keyNow())) ?? 'null'));
  } catch {
    return null;
  }
}

export const removeStoredSession = (): Promise<void> => storage.remove(keyNow()).catch(() => {});

/** Null when there is no session that could be refreshed. */
export async function getStoredSessionUserId(): Promise<string | null> {
  const stored = await readStoredSession();
  return (stored?.refresh_token && stored.user.id) || null;
}

/** Whether the stored session may still work. False if the phone knows another user. */
export async function isRecoverableStoredSession(): Promise<boolean> {
  const userId = await getStoredSessionUserId();
  return userId !== null && [null, userId].includes(getCachedUserId());
}

/** Removes the session of another user than the one whom the phone knows. */
export async function discardForeignStoredSession(): Promise<void> {
  const [userId, cachedId] = [await getStoredSessionUserId(), getCachedUserId()];
  if (!userId || !cachedId || userId === cachedId) return;
  await removeStoredSession();
  logger.logEvent('auth_foreign_session_discarded');
}

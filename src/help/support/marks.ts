import { getRegion } from '@/core/backend/state';
import { getCachedUserId } from '@/core/identity';
import { storage } from '@/platform/storage';

// What the phone remembers of a member's support thread, so that it asks the server less often.

const CHECK_EVERY_MS = 6 * 60 * 60 * 1000;

const markOf = (kind: 'has' | 'checked', userId: string) =>
  `tavrel.support.${kind}.v1.${getRegion()}.${userId}`;

async function write(kind: 'has' | 'checked', value: string): Promise<void> {
  const userId = getCachedUserId();
  // A failed write does no harm: the phone just asks the server earlier or later than planned.
  if (userId) await storage.set(markOf(kind, userId), value).catch(() => {});
}

/** From now on every check asks the server. */
export const rememberHasThread = (): Promise<void> => write('has', '1');

export const rememberCheck = (): Promise<void> => write('checked', String(Date.now()));

/** Whether to ask the server for unread replies. Every 6 hours for members who never wrote to support. */
export async function shouldCheckSupport(): Promise<boolean> {
  const userId = getCachedUserId();
  if (!userId) return false;
  try {
    const [has, checked] = await Promise.all([
      storage.get(markOf('has', userId)),
      storage.get(markOf('checked', userId)),
    ]);
    return has === '1' || Date.now() - (Number(checked) || 0) > CHECK_EVERY_MS;
  } catch {
    return false;
  }
}

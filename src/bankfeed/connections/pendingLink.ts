import { z } from 'zod';
import { storage } from '@/platform/storage';

// Remembers the bank link that is under way on this phone, so that the app can also finish the link later.

const KEY = 'bankFeed.pendingLinkSession';
const LIFE_MS = 24 * 3_600_000;

const PendingLink = z.object({
  id: z.string(),
  userId: z.string().nullish(),
  at: z.iso.datetime().refine((at) => Date.now() - Date.parse(at) <= LIFE_MS),
});

export async function keepPendingLink(id: string, userId: string | null): Promise<void> {
  const record = { id, userId, at: new Date().toISOString() };
  await storage.set(KEY, JSON.stringify(record)).catch(() => {}); // the link goes on, but can't be resumed
}

/** The id of the user's pending link. Null if the stored link is another member's. */
export async function readPendingLink(userId: string | null): Promise<string | null> {
  let stored: unknown;
  try {
    stored = JSON.parse((await storage.get(KEY)) ?? 'null');
  } catch {
    return null;
  }
  if (stored === null) return null;
  const link = PendingLink.safeParse(stored).data;
  if (!link) await clearPendingLink();
  return link && (link.userId ?? null) === userId ? link.id : null;
}

export const clearPendingLink = (): Promise<void> => storage.remove(KEY).catch(() => {});

/** Forgets a link that has ended, but keeps a newer one. */
export async function clearEndedLink(id: string, userId: string | null): Promise<void> {
  if ((await readPendingLink(userId)) === id) await clearPendingLink();
}

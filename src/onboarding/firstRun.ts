import { z } from 'zod';
import { storage } from '@/platform/storage';

// Which owners have set up their business, as this device has seen it: without a network they are not asked
// for it again.

const KEY = 'onboarded_user_ids';
const MOST_KEPT = 20;

const StoredIds = z.array(z.unknown()).transform((ids) => ids.filter((id) => typeof id === 'string'));

let onboarded: string[] = [];

export async function hydrateOnboardedUsers(): Promise<void> {
  try {
    const text = await storage.get(KEY);
    if (text) onboarded = StoredIds.parse(JSON.parse(text));
  } catch {
    // The list stays as it was.
  }
}

export const wasOnboarded = (userId: string | null): boolean => !!userId && onboarded.includes(userId);

export function markOnboarded(userId: string | null): void {
  if (!userId || onboarded.includes(userId)) return;
  onboarded = [userId, ...onboarded].slice(0, MOST_KEPT);
  storage.set(KEY, JSON.stringify(onboarded)).catch(() => {});
}

import { z } from 'zod';
import { getRegion } from '@/core/backend/state';
import { logger } from '@/core/logging/logger';
import { storage } from '@/platform/storage';

// The owners who have set up their business, as far as this device knows. Without a network, they aren't asked to do it
// again.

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

// What this device remembers of a new owner's first steps.

/** `part` names what is stored, such as "guide". */
export const firstRunKey = (userId: string, part: string): string =>
  `tavrel.firstRun.v1.${getRegion()}.${userId}.${part}`;

let writes = Promise.resolve();

/** One write after another, so that the last keystroke is the one that stays. */
export function saveFirstRunValue(userId: string, part: string, value: string): Promise<void> {
  const key = firstRunKey(userId, part);
  const write = writes.then(() => storage.set(key, value));
  writes = write.catch(() => logger.logEvent('first_run_draft_save_failed', { part }));
  return write;
}

/** Businesses with fewer clients are offered to import a list of them. */
export const BULK_IMPORT_NUDGE_BELOW = 10;

const optional = (text: z.ZodString) => text.optional().catch(undefined);

/** How far the guide to the first job has led: from choosing a client to the invoice's reminders. */
const FirstJobProgress = z.object({
  stage: z.enum(['client', 'job', 'booked', 'review', 'send', 'reminder', 'off']),
  clientId: optional(z.string()),
  /** The day booked. */
  date: optional(z.string().regex(/^\d{4}-\d\d-\d\d$/)),
  jobId: optional(z.string()),
});
export type FirstJobProgress = z.infer<typeof FirstJobProgress>;

export const GUIDE_KEY_PART = 'guide';

export const saveFirstJobProgress = (userId: string, progress: FirstJobProgress): Promise<void> =>
  saveFirstRunValue(userId, GUIDE_KEY_PART, JSON.stringify(progress));

/** Turns the guide off if the stored progress can't be read. */
export function parseFirstJobProgress(stored?: string | null): FirstJobProgress {
  try {
    return FirstJobProgress.parse(JSON.parse(stored ?? ''));
  } catch {
    return { stage: 'off' };
  }
}

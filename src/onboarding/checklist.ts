import { storage } from '@/platform/storage';

// Reminders to set something up can be put off for a week.

const HIDDEN_MS = 7 * 24 * 60 * 60 * 1000;

const keyOf = (item: string, userId: string | null | undefined) =>
  `@setup_dismiss_${item}_${userId || 'anon'}`;

const listeners = new Set<() => void>();

/** Answers how to stop. */
export function subscribeSetupDismissals(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export async function dismissSetupItem(item: string, userId?: string | null): Promise<void> {
  try {
    await storage.set(keyOf(item, userId), String(Date.now()));
  } catch {
    return; // the reminder comes back
  }
  for (const listener of listeners) listener();
}

export async function isSetupItemDismissed(item: string, userId?: string | null): Promise<boolean> {
  const text = await storage.get(keyOf(item, userId)).catch(() => null);
  const age = Date.now() - Number(text ?? NaN);
  return age >= 0 && age < HIDDEN_MS;
}

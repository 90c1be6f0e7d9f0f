import { storage } from '@/platform/storage';

/** What the phone keeps under a key as JSON, unchecked. Null when there is nothing, or it can't be read. */
export async function readCopy(key: string): Promise<unknown> {
  try {
    return JSON.parse((await storage.get(key)) ?? 'null');
  } catch {
    return null;
  }
}

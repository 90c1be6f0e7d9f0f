import { isIsoDay, toDateKeyOffset } from '@/core/businessDay';
import { ANCHOR_KEY_START } from '@/core/offline/caches';
import { storage } from '@/platform/storage';
import type { DayStore } from './dayStore';

// When the user tapped "Start from now" on a day's run. The time stays on this phone.

const KEPT_DAYS = 30;

export async function showAnchorTime(store: DayStore, day: string): Promise<void> {
  const before = store.get().anchor;
  const time = await storage.get(ANCHOR_KEY_START + day).catch(() => null);
  const { anchor, day: viewed } = store.get();
  const isSetMeanwhile = anchor !== before && anchor?.day === day;
  if (viewed === day && !isSetMeanwhile) store.set({ anchor: { day, time } });
}

/** For the viewed day. */
export function updateAnchorTime(store: DayStore, time: string | null): void {
  const { day } = store.get();
  store.set({ anchor: { day, time: time || null } });
  (time ? storage.set(ANCHOR_KEY_START + day, time) : storage.remove(ANCHOR_KEY_START + day)).catch(() => {});
}

export async function cleanupStaleAnchorKeys(): Promise<void> {
  const lastStale = toDateKeyOffset(new Date(), -KEPT_DAYS);
  const isStale = (key: string) => {
    const day = key.slice(ANCHOR_KEY_START.length);
    return key.startsWith(ANCHOR_KEY_START) && isIsoDay(day) && day <= lastStale;
  };
  try {
    const stale = (await storage.keys()).filter(isStale);
    if (stale.length) await storage.remove(...stale);
  } catch {
    // The entries are small, and the next start tries again.
  }
}

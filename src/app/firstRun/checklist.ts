import { useEffect } from 'react';
import { useLoad } from '@/app/ui/useLoad';
import { createListeners } from '@/core/store';
import { useLanguage } from '@/i18n/language';
import { storage } from '@/platform/storage';
import { type BusinessProfile, SETUP_KEYS, setupItems } from './setupItems';

/** Null stands for what isn't known yet. */
export function useSetupChecklist(profile: BusinessProfile | null, clientCount: number | null) {
  useLanguage();
  const hidden = useHiddenItems(profile?.id);
  const open = profile ? setupItems(profile, clientCount) : [];
  const items = open.filter(({ key, dismissable }) => !dismissable || !hidden.includes(key));
  return { items, hasUrgent: items.some(({ severity }) => severity === 'urgent') };
}

function useHiddenItems(userId?: string): string[] {
  const { data = [], reload } = useLoad(async () => {
    const ages = await Promise.all(SETUP_KEYS.map((key) => hiddenFor(key, userId)));
    return SETUP_KEYS.filter((_, place) => ages[place]! < HIDDEN_MS);
  }, [userId]);
  useEffect(() => subscribeSetupDismissals(() => void reload()), [reload]);
  return data;
}

// Most steps can be put off for a week.

const HIDDEN_MS = 7 * 24 * 60 * 60 * 1000;

const keyOf = (item: string, userId: string | null | undefined) =>
  `@setup_dismiss_${item}_${userId || 'anon'}`;

/** How long ago the step was put off, in milliseconds; below 0 when the clock was set back since. */
async function hiddenFor(item: string, userId?: string | null): Promise<number> {
  const text = await storage.get(keyOf(item, userId)).catch(() => null);
  return Date.now() - Number(text ?? NaN);
}

const { subscribe: subscribeSetupDismissals, notify: notifySetupDismissals } = createListeners();
export { subscribeSetupDismissals };

export async function dismissSetupItem(item: string, userId?: string | null): Promise<void> {
  try {
    await storage.set(keyOf(item, userId), String(Date.now()));
  } catch {
    return; // the reminder comes back
  }
  notifySetupDismissals();
}

export async function isSetupItemDismissed(item: string, userId?: string | null): Promise<boolean> {
  const age = await hiddenFor(item, userId);
  return age >= 0 && age < HIDDEN_MS;
}

import { storage } from '@/platform/storage';

// Remembers clients and properties whose new address hasn't reached their open visits. Without this, the next save
// would find the address unchanged, and leave the visits at the old one.

const keyOf = (id: string) => `tavrel_restamp_due:${id}`;

export const isRestampDue = async (id: string): Promise<boolean> =>
  !!(await storage.get(keyOf(id)).catch(() => null));

// Even if the phone can't store this, the address itself is saved.
export const markRestampDue = (id: string): Promise<void> => storage.set(keyOf(id), '1').catch(() => {});
export const clearRestampDue = (id: string): Promise<void> => storage.remove(keyOf(id)).catch(() => {});

import { storage } from '@/platform/storage';

// A new address that hasn't reached the open visits. The next save of that client or property would see no
// change, and leave them at the old one.

const keyOf = (id: string) => `tavrel_restamp_due:${id}`;

/** `id` is a client's or a property's. */
export const isRestampDue = async (id: string): Promise<boolean> =>
  !!(await storage.get(keyOf(id)).catch(() => null));

// A phone that can keep nothing still saves.
export const markRestampDue = (id: string): Promise<void> => storage.set(keyOf(id), '1').catch(() => {});
export const clearRestampDue = (id: string): Promise<void> => storage.remove(keyOf(id)).catch(() => {});

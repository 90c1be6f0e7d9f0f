import { storage } from '@/platform/storage';

// Staff can request a client's setup link once in ten minutes. Meanwhile the phone shows it as pending.

const RECENT_MS = 10 * 60_000;

const keyOf = (clientId: string) => `setup_link_sent_${clientId}`;

/** Never throws: the link must reach the client even if the phone's storage is full. */
export const markLinkSent = (clientId: string): Promise<void> =>
  storage.set(keyOf(clientId), String(Date.now())).catch(() => {});

export const wasLinkSentRecently = async (clientId: string): Promise<boolean> =>
  Date.now() - Number(await storage.get(keyOf(clientId))) < RECENT_MS;

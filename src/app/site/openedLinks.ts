import { storage } from '@/platform/storage';

// Remembers which links to invoices, quotes and AutoPay were opened in this browser. The portal shows a business only
// if it has written to the client. An opened link proves that, even if the business sent it from its own phone.

const KEY = 'tavrel_opened_links';
export const MOST_OPENED = 20;

/** The links' tokens, the latest first. Empty if the browser stores nothing. */
export const openedLinks = async (): Promise<string[]> =>
  ((await storage.get(KEY).catch(() => null)) ?? '').split(' ').filter(Boolean);

export async function noteOpenedLink(token: string): Promise<void> {
  const latest = new Set([token, ...(await openedLinks())]);
  await storage.set(KEY, [...latest].slice(0, MOST_OPENED).join(' ')).catch(() => {});
}

import { storage } from '@/platform/storage';

// The links to invoices, quotes and AutoPay that were opened in this browser. Whoever was texted one has heard from its
// business, though we have mailed them nothing.

const KEY = 'tavrel_opened_links';
export const MOST_OPENED = 20;

/** Their tokens, the latest first. None where the browser keeps nothing. */
export const openedLinks = async (): Promise<string[]> =>
  ((await storage.get(KEY).catch(() => null)) ?? '').split(' ').filter(Boolean);

export async function noteOpenedLink(token: string): Promise<void> {
  const latest = new Set([token, ...(await openedLinks())]);
  await storage.set(KEY, [...latest].slice(0, MOST_OPENED).join(' ')).catch(() => {});
}

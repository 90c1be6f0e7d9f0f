import { z } from 'zod';
import { getCachedBusinessId } from '@/core/identity';
import { pause } from '@/core/net';
import { sitePage } from '@/platform/sitePage';
import { PACK_OUTCOMES } from '../../../supabase/functions/_shared/sms/wire';
import { fetchConfirmedSmsStatus } from '../serverSms';
import { refusalIn, type SmsError } from '../serverSmsAnswers';
import { callSms } from '../serverSmsCall';

// Buying a pack of credits. The card processor's page replaces ours in the tab, so the tab stores which pack is being
// bought. The buyer may return by paying, by the page's link or by the browser's Back.

const ASK_AGAIN_MS = 3000;
const MOST_TRIES = 10;

export type PurchaseEnd = 'paid' | 'unpaid' | 'unconfirmed';

const OpenedPage = z.object({ url: z.url({ protocol: /^https?$/ }), pack: z.string() });
const Outcome = z.object({ outcome: z.enum(PACK_OUTCOMES) });

/** The pack that was last opened for payment in this tab, until it is paid. */
const purchaseKey = () => `tavrel.packPurchase.${getCachedBusinessId()}`;
/** The pack for which "Nothing was bought" was shown. It can still be paid, with the browser's Forward. */
const unpaidKey = () => `tavrel.packUnpaid.${getCachedBusinessId()}`;

export function begunPurchase(): { pack: string; isKnownUnpaid: boolean } | null {
  const pack = sitePage.kept(purchaseKey());
  return pack === null ? null : { pack, isKnownUnpaid: sitePage.kept(unpaidKey()) === pack };
}

/** Opens the card processor's page. Returns why that failed, or null. */
export async function goToCheckout(): Promise<SmsError | null> {
  const reply = await callSms('sms-pack-checkout', { action: 'checkout' });
  if (!reply) return 'network';
  const page = OpenedPage.safeParse(reply.answer).data;
  if (!page) return refusalIn(reply.answer);
  sitePage.keep(purchaseKey(), page.pack);
  sitePage.goTo(page.url);
  return null;
}

/** How the purchase ended, or "unconfirmed" after several tries. */
export async function fetchPurchaseEnd(pack: string): Promise<PurchaseEnd> {
  const [key, keyOfUnpaid] = [purchaseKey(), unpaidKey()];
  for (let tries = 0; tries < MOST_TRIES; tries++) {
    if (tries > 0) await pause(ASK_AGAIN_MS);
    const reply = await callSms('sms-pack-checkout', { action: 'outcome', pack });
    const outcome = Outcome.safeParse(reply?.answer).data?.outcome;
    if (outcome === 'unpaid') {
      sitePage.keep(keyOfUnpaid, pack);
      return outcome;
    }
    // Returned only once the new balance has been read, so that the page can show it.
    if (outcome === 'paid' && (await fetchConfirmedSmsStatus())) {
      if (sitePage.kept(key) === pack) sitePage.keep(key, null);
      return outcome;
    }
  }
  return 'unconfirmed';
}

import { z } from 'zod';
import { getCachedBusinessId } from '@/core/identity';
import { pause } from '@/core/net';
import { sitePage } from '@/platform/sitePage';
import { PACK_OUTCOMES } from '../../../supabase/functions/_shared/sms/wire';
import { refusalIn, type SmsError } from '../serverSmsAnswers';
import { callSms } from '../serverSmsCall';

// The purchase of a pack of credits on the card processor's page, which takes the place of ours in the tab. So the tab
// remembers what is being bought, however the buyer comes back: by paying, by the page's way back or by the browser's.

const ASK_AGAIN_MS = 3000;
const MOST_TRIES = 10;

export type PurchaseEnd = 'paid' | 'unpaid' | 'unconfirmed';

const OpenedPage = z.object({ url: z.url({ protocol: /^https?$/ }), pack: z.string() });
const Outcome = z.object({ outcome: z.enum(PACK_OUTCOMES) });

const purchaseKey = () => `tavrel.packPurchase.${getCachedBusinessId()}`;

export const isPurchaseOpen = (): boolean => sitePage.kept(purchaseKey()) !== null;

/** Leaves for the card processor's page. Answers why that failed, or null. */
export async function goToCheckout(): Promise<SmsError | null> {
  const reply = await callSms('sms-pack-checkout', { action: 'checkout' });
  if (!reply) return 'network';
  const page = OpenedPage.safeParse(reply.answer).data;
  if (!page) return refusalIn(reply.answer);
  sitePage.keep(purchaseKey(), page.pack);
  sitePage.goTo(page.url);
  return null;
}

/** How the purchase ended from which the buyer is back. Until that is known, the next call asks again. */
export async function purchaseEnd(): Promise<PurchaseEnd> {
  const key = purchaseKey();
  const pack = sitePage.kept(key);
  for (let tries = 0; tries < MOST_TRIES; tries++) {
    if (tries > 0) await pause(ASK_AGAIN_MS);
    const reply = await callSms('sms-pack-checkout', { action: 'outcome', pack });
    const outcome = Outcome.safeParse(reply?.answer).data?.outcome;
    if (outcome === 'paid' || outcome === 'unpaid') {
      sitePage.keep(key, null);
      return outcome;
    }
  }
  return 'unconfirmed';
}

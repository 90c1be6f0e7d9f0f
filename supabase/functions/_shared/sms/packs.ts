import type Stripe from 'stripe';
import type { Env } from '../answer.ts';
import { type Cards, hasProcessor, processorOf } from '../cards/processor.ts';

const PACK_CREDITS = 250;
const PACK_DAYS = 180;

/** The pack of further credits that a business can buy, if the region names a price for one. */
export function packOffer(env: Env, country: 'AU' | 'US') {
  const amount_cents = Number(env('SMS_PACK_CENTS'));
  if (!hasProcessor(env) || !Number.isInteger(amount_cents) || amount_cents <= 0) return null;
  return { credits: PACK_CREDITS, amount_cents, currency: country === 'AU' ? 'aud' : 'usd' };
}

/** Credits the pack of this checkout page, if it has one and the processor says that it is paid. Safe to repeat. */
export async function creditPack(cards: Cards, checkout_id: string): Promise<void> {
  const packs = () => cards.server.from('sms_packs');
  const { data: unpaid } = await packs()
    .select('id')
    .match({ checkout_id })
    .is('paid_at', null)
    .throwOnError();
  if (!unpaid.length) return;
  const page = await processorOf(cards).checkout.sessions.retrieve(checkout_id, {
    expand: ['payment_intent'],
  });
  if ((page.payment_intent as Stripe.PaymentIntent | null)?.status !== 'succeeded') return;
  const paid = { paid_at: new Date(), expires_at: new Date(Date.now() + PACK_DAYS * 86_400_000) };
  await packs().update(paid).match({ checkout_id }).is('paid_at', null).throwOnError();
}

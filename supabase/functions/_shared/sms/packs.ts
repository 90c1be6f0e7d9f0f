import type Stripe from 'stripe';
import type { Env } from '../answer.ts';
import { type PaymentContext, hasProcessor, processorOf } from '../cards/processor.ts';
import { currencyOf } from '../cards/terms.ts';
import { PACK_DAYS, type PackOutcome, type TextingCountry } from './wire.ts';

const PACK_CREDITS = 250;

/** The pack of further credits that a business can buy, if the region names a price for one. */
export function packOffer(env: Env, country: TextingCountry) {
  const amount_cents = Number(env('SMS_PACK_CENTS'));
  if (!hasProcessor(env) || !Number.isInteger(amount_cents) || amount_cents <= 0) return null;
  return { credits: PACK_CREDITS, amount_cents, currency: currencyOf({ country }) };
}

/**
 * Marks the pack that was bought on this checkout page as paid, if the processor says so. Safe to repeat. Returns the
 * state of the purchase.
 */
export async function creditPack(cards: PaymentContext, checkout_id: string): Promise<PackOutcome> {
  const packs = () => cards.server.from('sms_packs');
  const { data: pack } = await packs().select('paid_at').match({ checkout_id }).maybeSingle().throwOnError();
  if (!pack) return 'unpaid';
  if (pack.paid_at) return 'paid';
  const page = await processorOf(cards).checkout.sessions.retrieve(checkout_id, {
    expand: ['payment_intent'],
  });
  const payment = (page.payment_intent as Stripe.PaymentIntent | null)?.status;
  if (payment !== 'succeeded') return payment === 'processing' ? 'underway' : 'unpaid';
  const paid = { paid_at: new Date(), expires_at: new Date(Date.now() + PACK_DAYS * 86_400_000) };
  await packs().update(paid).match({ checkout_id }).is('paid_at', null).throwOnError();
  return 'paid';
}

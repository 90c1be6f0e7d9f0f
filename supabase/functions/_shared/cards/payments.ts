import type Stripe from 'stripe';
import type { Row } from '../database.ts';
import { feeKeptOf, returnFeeDifference } from './debitFee.ts';
import { type PaymentContext, isTurnedDown, processorOf, refusal } from './processor.ts';
import type { RefusalCode } from './wire.ts';

// Keeps `card_payments` in step with the processor. Each payment is written there before it can move money,
// so the processor can always be asked what became of it.

export type PaymentStatus = 'open' | 'settling' | 'succeeded' | 'failed' | 'canceled';

export type CardPayment = Row<'card_payments'>;

export type PaymentRef = Pick<CardPayment, 'intent_id' | 'via'>;

export async function runningPayment(
  { server }: PaymentContext,
  invoice_id: string,
): Promise<CardPayment | null> {
  const read = server.from('card_payments').select().match({ invoice_id }).in('status', ['open', 'settling']);
  return (await read.maybeSingle().throwOnError()).data;
}

/**
 * Reserves the invoice for a payment that was prepared at the processor. Returns false if another pay page or sheet has
 * just taken the invoice, or if another payment has just taken the referral credit. Then prepare the payment again.
 */
export async function beginPayment(
  cards: PaymentContext,
  payment: PaymentRef & Pick<CardPayment, 'invoice_id' | 'amount_cents' | 'uses_credit'>,
  page?: { expiresAt: Date; methods: string[] },
): Promise<boolean> {
  const claim = cards.server.rpc('begin_card_payment', {
    p_invoice_id: payment.invoice_id,
    p_intent_id: payment.intent_id,
    p_via: payment.via,
    p_amount_cents: payment.amount_cents,
    p_uses_credit: payment.uses_credit,
    p_expires_at: page?.expiresAt,
    p_page_methods: page?.methods,
  });
  const { data: obstacle, error } = await claim;
  if (!obstacle && !error) return true;
  // Nobody can have paid yet. If the database has reserved the invoice, and only its answer was lost, this frees the
  // invoice again.
  await cancelAtProcessor(cards, payment).catch(() => {});
  if (error) throw error;
  if (obstacle !== 'checkout_active') throw refusal(obstacle);
  return false;
}

/** Returns the status that is recorded now. An outdated `status` is ignored. */
export async function recordPayment(
  { server }: PaymentContext,
  { intent_id }: PaymentRef,
  status: PaymentStatus,
  intent?: Stripe.PaymentIntent | null,
): Promise<PaymentStatus> {
  const record = server.rpc('record_card_payment', {
    p_intent_id: intent_id,
    p_status: status,
    p_payment_intent_id: intent?.id,
    p_fee_cents: intent && feeKeptOf(intent),
    p_paid_with: intent && paidWith(intent),
  });
  return (await record.throwOnError()).data;
}

const CARD_NAMES = new Map<unknown, string>([
  ['visa', 'Visa'],
  ['mastercard', 'Mastercard'],
  ['amex', 'American Express'],
  ['discover', 'Discover'],
  ['diners', 'Diners Club'],
  ['jcb', 'JCB'],
  ['unionpay', 'UnionPay'],
  ['eftpos_au', 'Eftpos card'],
]);

export const cardName = (brand: unknown): string | undefined => CARD_NAMES.get(brand);

/** The card or account, as the receipt names it. The intent must be read with `latest_charge`. */
function paidWith({ latest_charge }: Stripe.PaymentIntent): string | undefined {
  const details = (latest_charge as Stripe.Charge | null)?.payment_method_details;
  // The details stand under the name of their type, such as "card".
  const { brand, last4 }: { brand?: string; last4?: string } =
    (details && Object(details)[details.type]) ?? {};
  if (!last4) return undefined;
  return `${brand ? (cardName(brand) ?? 'Card') : 'Bank account'} ending in ${last4}`;
}

export function statusOfIntent({ status }: Stripe.PaymentIntent, via: CardPayment['via']): PaymentStatus {
  if (status === 'succeeded' || status === 'canceled') return status as PaymentStatus;
  if (status === 'processing') return 'settling';
  // On a payment sheet, the client can try another card after a decline.
  return status === 'requires_payment_method' && via !== 'sheet' ? 'failed' : 'open';
}

/** Asks the processor how a payment stands, and records that. */
export async function refreshPayment(cards: PaymentContext, payment: PaymentRef): Promise<PaymentStatus> {
  const processor = processorOf(cards);
  if (payment.via !== 'checkout') {
    const intent = await processor.paymentIntents.retrieve(payment.intent_id, {
      expand: ['latest_charge'],
    });
    return recordPayment(cards, payment, statusOfIntent(intent, payment.via), intent);
  }
  const session = await processor.checkout.sessions.retrieve(payment.intent_id, {
    expand: ['payment_intent.latest_charge.application_fee'],
  });
  if (session.status !== 'complete') {
    return recordPayment(cards, payment, session.status === 'expired' ? 'canceled' : 'open');
  }
  const intent = session.payment_intent as Stripe.PaymentIntent;
  const status = statusOfIntent(intent, payment.via);
  if (status === 'succeeded') await returnFeeDifference(cards, intent);
  // Once the client has finished the page, it can't be closed, even if the debit still waits for their consent.
  return recordPayment(cards, payment, status === 'open' ? 'settling' : status, intent);
}

/**
 * Ends an open payment at the processor, so that the invoice can be paid another way. If the client was faster,
 * the answer is "succeeded" or "settling".
 */
export async function closePayment(cards: PaymentContext, payment: PaymentRef): Promise<PaymentStatus> {
  // Asks for the status first: otherwise the processor could cancel a debit that has begun to settle.
  const status = await refreshPayment(cards, payment);
  if (status !== 'open') return status;
  try {
    await cancelAtProcessor(cards, payment);
  } catch (error) {
    if (!isTurnedDown(error)) throw error;
    return refreshPayment(cards, payment);
  }
  return recordPayment(cards, payment, 'canceled');
}

export async function cancelAtProcessor(
  cards: PaymentContext,
  { intent_id, via }: PaymentRef,
): Promise<void> {
  const processor = processorOf(cards);
  await (via === 'checkout'
    ? processor.checkout.sessions.expire(intent_id)
    : processor.paymentIntents.cancel(intent_id));
}

/**
 * Makes way for a new payment: closes the invoice's open page or sheet. A charge is left to finish. Returns what still
 * stands in the way, or null.
 */
export async function makeWayForPayment(
  cards: PaymentContext,
  running: CardPayment | null,
): Promise<RefusalCode | null> {
  if (!running) return null;
  const status = await (running.via === 'charge' ? refreshPayment : closePayment)(cards, running);
  // If the running payment has succeeded, `beginPayment` refuses a new one.
  return status === 'open' || status === 'settling' ? 'race_condition' : null;
}

import type Stripe from 'stripe';
import { z } from 'zod';
import { feeReturnedOf } from './debitFee.ts';
import { refreshPayment, runningPayment } from './payments.ts';
import { type PaymentContext, processorOf } from './processor.ts';

const ENDED_DISPUTES = ['won', 'lost', 'warning_closed', 'prevented'];
const ALL = { limit: 1000 };

/** Asks the processor for all refunds and disputes of a payment, and records them if the payment is this region's. */
export async function refreshRefunds(cards: PaymentContext, payment_intent: string): Promise<void> {
  const processor = processorOf(cards);
  const readAt = new Date();
  const [intent, refunds, disputes] = await Promise.all([
    processor.paymentIntents.retrieve(payment_intent, { expand: ['latest_charge.application_fee'] }),
    processor.refunds.list({ payment_intent }).autoPagingToArray(ALL),
    processor.disputes.list({ payment_intent }).autoPagingToArray(ALL),
  ]);
  const { data: invoiceId } = z.guid().safeParse(intent.metadata?.invoice_id);
  if (!invoiceId) return;

  // The refund's event may have overtaken the payment's own.
  const running = await runningPayment(cards, invoiceId);
  if (running) await refreshPayment(cards, running);

  const charge = intent.latest_charge as Stripe.Charge | null;
  const fee = charge?.application_fee as Stripe.ApplicationFee | null | undefined;
  const record = cards.server.rpc('record_card_refunds', {
    p_payment_intent_id: payment_intent,
    p_refunds: [
      ...refunds.map(({ id, amount, status, created }) => ({
        ref: id,
        cents: amount,
        status: status ?? 'pending',
        at: new Date(created * 1000),
      })),
      // The processor doesn't say when a dispute was lost: the date is when we hear of it.
      ...disputes
        .filter(({ status }) => status === 'lost')
        .map(({ id, amount }) => ({ ref: id, cents: amount, status: 'succeeded', is_dispute: true })),
    ],
    p_fee_refunded_cents: Math.max((fee?.amount_refunded ?? 0) - feeReturnedOf(intent), 0),
    p_is_disputed: disputes.some(({ status }) => !ENDED_DISPUTES.includes(status)),
    p_read_at: readAt,
  });
  await record.throwOnError();
}

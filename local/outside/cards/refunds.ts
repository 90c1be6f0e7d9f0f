import type { Events } from './events.ts';
import {
  CardsError,
  type Dispute,
  type FeeRefund,
  type Ledger,
  newId,
  nowInSeconds,
  type Refund,
} from './ledger.ts';

/** A payment's refunds that gave money back, or are about to. */
export const refundsOf = (ledger: Ledger, intentId: string): Refund[] =>
  ledger
    .list('refund')
    .filter(({ payment_intent, status }) => payment_intent === intentId && status !== 'failed');

/** The part of its fee that the platform gave back without a refund to the client. */
export const feeReturnedAlone = (ledger: Ledger, intentId: string): number =>
  ledger
    .list('fee_refund')
    .filter(({ payment_intent }) => payment_intent === intentId)
    .reduce((sum, { amount }) => sum + amount, 0);

/**
 * What support and the client's bank do with a payment. When one of these returns, the backend has received its event.
 */
export function createRefunds(ledger: Ledger, events: Events) {
  async function report<T extends Refund | Dispute>(type: string, object: T): Promise<T> {
    await events.send(type, ledger.put(object));
    return object;
  }

  const feeRefunded = (intentId: string) =>
    refundsOf(ledger, intentId).reduce(
      (sum, one) => sum + one.fee_refunded,
      feeReturnedAlone(ledger, intentId),
    );
  const feeLeft = (intentId: string) =>
    (ledger.get('payment_intent', intentId).application_fee_amount ?? 0) - feeRefunded(intentId);

  return {
    /** Without `cents`, refunds all that is left. With `withFee`, the platform gives back the same share of its fee. */
    async refund(intentId: string, how: { cents?: number; isPending?: boolean; withFee?: boolean } = {}) {
      const intent = ledger.get('payment_intent', intentId);
      const left = refundsOf(ledger, intentId).reduce((rest, { amount }) => rest - amount, intent.amount);
      const amount = how.cents ?? left;
      if (intent.status !== 'succeeded' || amount <= 0 || amount > left)
        throw new CardsError(400, 'This payment has not that much left to refund.');
      const feeShare = Math.round(((intent.application_fee_amount ?? 0) * amount) / intent.amount);
      return report<Refund>('refund.created', {
        object: 'refund',
        id: newId('re'),
        payment_intent: intentId,
        status: how.isPending ? 'pending' : 'succeeded',
        amount,
        created: nowInSeconds(),
        fee_refunded: how.withFee ? Math.min(feeShare, feeLeft(intentId)) : 0,
      });
    },
    /** A refund can still fail after it succeeded. */
    endRefund: (id: string, status: 'succeeded' | 'failed') =>
      report(status === 'failed' ? 'refund.failed' : 'refund.updated', {
        ...ledger.get('refund', id),
        status,
      }),
    feeRefunded,
    returnFeeDifference(payment_intent: string, amount: number): FeeRefund {
      if (amount > feeLeft(payment_intent))
        throw new CardsError(400, 'The fee has not that much left to refund.');
      return ledger.put({ object: 'fee_refund', id: newId('fr'), payment_intent, amount });
    },

    dispute: (intentId: string) =>
      report<Dispute>('charge.dispute.created', {
        object: 'dispute',
        id: newId('du'),
        payment_intent: intentId,
        status: 'needs_response',
        amount: ledger.get('payment_intent', intentId).amount,
      }),
    endDispute: (id: string, status: 'won' | 'lost') =>
      report('charge.dispute.closed', { ...ledger.get('dispute', id), status }),
  };
}

import type { Events } from './events.ts';
import { CardsError, type Dispute, type Ledger, newId, nowInSeconds, type Refund } from './ledger.ts';

/** The refunds of a payment that gave money back or are about to. */
export const refundsOf = (ledger: Ledger, intentId: string): Refund[] =>
  ledger
    .list('refund')
    .filter(({ payment_intent, status }) => payment_intent === intentId && status !== 'failed');

/** What support and the client's bank do with a payment. When one of these returns, the backend has had its event. */
export function createRefunds(ledger: Ledger, events: Events) {
  async function report<T extends Refund | Dispute>(type: string, object: T): Promise<T> {
    await events.send(type, ledger.put(object));
    return object;
  }

  return {
    /** Without `cents`, all that is left. With `withFee`, the platform gives back its share of the fee. */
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
        fee_refunded: how.withFee ? feeShare : 0,
      });
    },
    /** Also a refund that succeeded can fail later. */
    endRefund: (id: string, status: 'succeeded' | 'failed') =>
      report(status === 'failed' ? 'refund.failed' : 'refund.updated', {
        ...ledger.get('refund', id),
        status,
      }),
    feeRefunded: (intentId: string) =>
      refundsOf(ledger, intentId).reduce((sum, one) => sum + one.fee_refunded, 0),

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

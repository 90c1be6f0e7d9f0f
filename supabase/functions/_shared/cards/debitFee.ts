import type Stripe from 'stripe';
import { isBankDebit } from '../fees/fees.ts';
import { type PaymentContext, isTurnedDown, processorOf } from './processor.ts';

// The processor fixes our fee when a pay page opens, before the client has chosen how to pay. So a page that takes cards
// and bank debits opens with the fee of a card, and the business gets the difference back when a debit has succeeded.

/** Key in the metadata of a pay page's payment: the fee if the client pays by bank debit. */
export const DEBIT_FEE_KEY = 'debit_fee_cents';

type Intent = Pick<Stripe.PaymentIntent, 'id' | 'application_fee_amount' | 'latest_charge' | 'metadata'>;

/** The fee that we keep of a payment. For a pay page, the intent must be read with `latest_charge`. */
export function feeKeptOf({ application_fee_amount, latest_charge, metadata }: Intent): number | null {
  const charge = latest_charge as Partial<Stripe.Charge> | null;
  const ofDebit = metadata?.[DEBIT_FEE_KEY];
  return ofDebit && isBankDebit(charge?.payment_method_details?.type)
    ? Number(ofDebit)
    : application_fee_amount;
}

/** How much of the fee that was taken goes back to the business. */
export const feeReturnedOf = (intent: Intent): number =>
  (intent.application_fee_amount ?? 0) - (feeKeptOf(intent) ?? 0);

/** Call it before the payment is recorded as paid. If it fails, the payment is checked again later. */
export async function returnFeeDifference(cards: PaymentContext, intent: Intent): Promise<void> {
  const amount = feeReturnedOf(intent);
  const fee = (intent.latest_charge as Stripe.Charge | null)?.application_fee as Stripe.ApplicationFee | null;
  if (!amount || !fee || fee.amount_refunded >= amount) return;
  const once = { idempotencyKey: `debit-fee-${intent.id}` };
  await processorOf(cards)
    .applicationFees.createRefund(fee.id, { amount }, once)
    .catch((error: Error) => {
      // A repeat would be refused too, and the client has paid.
      if (!isTurnedDown(error)) throw error;
      console.error(`The fee of ${intent.id} was not lowered: ${error.message}`);
    });
}

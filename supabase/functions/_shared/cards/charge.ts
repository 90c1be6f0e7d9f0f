import type Stripe from 'stripe';
import { Refusal } from '../answer.ts';
import { coversCharge } from '../billing/autopayLimit.ts';
import { isBankDebit } from '../fees/fees.ts';
import type { Membership } from '../staff.ts';
import {
  beginPayment,
  cancelAtProcessor,
  closePayment,
  makeWay,
  type PaymentRef,
  type PaymentStatus,
  recordPayment,
  runningPayment,
  statusOfIntent,
} from './payments.ts';
import {
  type Cards,
  isTurnedDown,
  PROCESSOR_MS,
  processorOf,
  refusal,
  refuseUnreachable,
  sentenceOf,
} from './processor.ts';
import {
  type Merchant,
  merchantOf,
  type PayableInvoice,
  paymentTerms,
  refuseFor,
  whyNotOnline,
  whyNotOwed,
} from './terms.ts';
import { type ChargeAnswer, REFUSALS, type RefusalCode } from './wire.ts';

interface Authority {
  id: string;
  brand: string | null;
  platform_customer_id: string;
  platform_payment_method_id: string;
  platform_mandate_id: string | null;
  max_amount_cents: number | null;
}

const PROCESSING = { success: true, status: 'processing' } as const;

const refused = (code: RefusalCode) => ({ success: false, code, error: REFUSALS[code] }) as const;

/** The owner charges saved cards, and office staff who were given that right. */
export function whyMayNotCharge({ role, can_autopay }: Membership): RefusalCode | null {
  if (role === 'operator') return 'admin_required';
  return role === 'admin' || can_autopay ? null : 'autopay_not_enabled';
}

/**
 * Charges an invoice's total to its client's saved card or bank account, at most once. The caller has checked who
 * asks. If it throws, nothing was charged.
 */
export async function chargeInvoice(given: Cards, invoice: PayableInvoice): Promise<ChargeAnswer> {
  try {
    return await charge({ ...given, deadline: AbortSignal.timeout(PROCESSOR_MS) }, invoice);
  } catch (error) {
    if (error instanceof Refusal) return refused(error.code as RefusalCode);
    throw error;
  }
}

async function charge(cards: Cards, invoice: PayableInvoice): Promise<ChargeAnswer> {
  refuseFor(invoice.status === 'processing' ? 'race_condition' : whyNotOwed(invoice));
  const [merchant, running] = await Promise.all([
    merchantOf(cards.server, invoice.user_id),
    runningPayment(cards, invoice.id),
  ]);
  refuseFor(whyNotOnline(merchant));
  const authority = await authorityFor(cards, invoice, merchant);
  const { amount, currency, routing } = await paymentTerms(cards.server, invoice, merchant, [
    authority.brand,
  ]);
  if (!coversCharge(authority, amount))
    return { ...refused('amount_exceeds_limit'), limit_cents: authority.max_amount_cents! };

  // What runs already may yet take the money, also if the processor can't be asked about it.
  refuseFor(
    await makeWay(cards, running).catch(() =>
      running?.via === 'charge' ? 'race_condition' : 'checkout_active',
    ),
  );

  // An intent moves no money until it is confirmed, and by then the claim holds its id.
  const intent = await processorOf(cards)
    .paymentIntents.create({
      amount,
      currency,
      ...routing,
      customer: authority.platform_customer_id,
      payment_method: authority.platform_payment_method_id,
      allowed_payment_method_types: [isBankDebit(authority.brand) ? authority.brand! : 'card'],
    })
    .catch((error: unknown) => {
      if (isTurnedDown(error) && ['customer', 'payment_method'].includes(error.param ?? '')) {
        throw refusal('legacy_authority_invalid');
      }
      return refuseUnreachable(error);
    });
  const payment = { intent_id: intent.id, via: 'charge' } as const;
  const obstacle = await beginPayment(cards, { ...payment, invoice_id: invoice.id, amount_cents: amount });
  if (obstacle) {
    // Only to keep the processor's list tidy: nobody will confirm it.
    await cancelAtProcessor(cards, payment).catch(() => {});
    return refused(obstacle);
  }

  // The client may have stopped AutoPay meanwhile. Whoever stops it from now on finds the charge, and cancels it.
  await authorityFor(cards, invoice, merchant).catch(async (error: unknown) => {
    await closePayment(cards, payment);
    throw error;
  });

  // From here on the money may have moved. The processor's event, or `check-card-payments`, finds out.
  return confirm(cards, payment, authority).catch((error: Error) => {
    console.error(`The outcome of ${intent.id} is not known yet: ${error.message}`);
    return PROCESSING;
  });
}

async function authorityFor(
  { server }: Cards,
  invoice: PayableInvoice,
  merchant: Merchant,
): Promise<Authority> {
  if (!invoice.client_id) throw refusal('client_missing');
  const { data: authority } = await server
    .from('payment_authorities')
    .select()
    .match({ merchant_id: merchant.id, client_id: invoice.client_id, mandate_status: 'active' })
    .maybeSingle()
    .throwOnError();
  if (!authority) throw refusal('setup_required');
  if (merchant.card_payments_disabled && !isBankDebit(authority.brand))
    throw refusal('card_payments_disabled');
  if (authority.is_paused) throw refusal('setup_required');
  if (!authority.platform_customer_id || !authority.platform_payment_method_id)
    throw refusal('legacy_authority_invalid');
  return authority;
}

async function confirm(cards: Cards, payment: PaymentRef, authority: Authority): Promise<ChargeAnswer> {
  let intent: Stripe.PaymentIntent;
  try {
    const once = { idempotencyKey: `confirm-${payment.intent_id}` };
    const terms = {
      off_session: true,
      mandate: authority.platform_mandate_id ?? undefined,
      // Nobody is sent there. But the processor wants it, as some methods would lead the client to another page.
      return_url: cards.env('SITE_URL'),
      expand: ['latest_charge'],
    };
    intent = await processorOf(cards).paymentIntents.confirm(payment.intent_id, terms, once);
  } catch (error) {
    if (!isTurnedDown(error)) throw error;
    const isDeclined = error.type === 'StripeCardError';
    const status = await (isDeclined
      ? recordPayment(cards, payment, 'failed')
      : closePayment(cards, payment));
    if (isForGood(error)) await endAuthority(cards, authority);
    return answerFor(status, declineOf(error, isDeclined));
  }
  const status = await recordPayment(cards, payment, statusOfIntent(intent, 'charge'), intent);
  if (status !== 'open') return answerFor(status, refused('stripe_error'));
  // It waits for the client, who isn't there.
  return answerFor(await closePayment(cards, payment), refused('authentication_required'));
}

/** Whether what the client has saved will never take a charge again. */
const isForGood = ({ code = '', decline_code = '' }: Decline): boolean =>
  code.endsWith('mandate_invalid') ||
  ['expired_card', 'incorrect_cvc', 'lost_card', 'stolen_card', 'pickup_card'].some((reason) =>
    [code, decline_code].includes(reason),
  );

/** Only a client without AutoPay can be invited to set it up. Should this fail, the next charge is refused again. */
async function endAuthority({ server }: Cards, { id, platform_payment_method_id }: Authority): Promise<void> {
  const end = server.from('payment_authorities').update({ mandate_status: 'revoked' });
  // Not if the client has saved another card meanwhile.
  await end.match({ id, platform_payment_method_id });
}

function answerFor(status: PaymentStatus, failure: ChargeAnswer): ChargeAnswer {
  if (status === 'succeeded') return { success: true, status };
  return status === 'failed' || status === 'canceled' ? failure : PROCESSING;
}

interface Decline {
  code?: string;
  decline_code?: string;
  raw: unknown;
}

function declineOf(decline: Decline, isDeclined: boolean): ChargeAnswer {
  const { code, decline_code } = decline;
  if ([code, decline_code].includes('authentication_required')) return refused('authentication_required');
  if (code?.endsWith('mandate_invalid')) return refused('mandate_invalid');
  // Only the text of a decline is written for people.
  const details = isDeclined && { error: sentenceOf(decline), decline_code: decline_code || undefined };
  return { ...refused('stripe_error'), stripe_code: code, ...details };
}

import Stripe from 'stripe';
import { Refusal } from '../answer.ts';
import { coversCharge } from '../billing/autopayLimit.ts';
import type { Row } from '../database.ts';
import { isBankDebit } from '../fees/fees.ts';
import { toCents } from '../money.ts';
import { isStaff, type Membership } from '../staff.ts';
import {
  beginPayment,
  cancelAtProcessor,
  type CardPayment,
  closePayment,
  makeWayForPayment,
  type PaymentRef,
  type PaymentStatus,
  recordPayment,
  refreshPayment,
  runningPayment,
  statusOfIntent,
} from './payments.ts';
import {
  type PaymentContext,
  idOf,
  isTurnedDown,
  PROCESSOR_MS,
  processorOf,
  refusal,
  refuseProcessorError,
  sentenceOf,
} from './processor.ts';
import { merchantOf, paymentTerms, refuseIfAny, whyNotOnline, whyNotOwed } from './terms.ts';
import { type ChargeAnswer, REFUSALS, type RefusalCode } from './wire.ts';

type Authority = Row<'payment_authorities'> & {
  platform_customer_id: string;
  platform_payment_method_id: string;
};

const PROCESSING = { success: true, status: 'processing' } as const;

/** Older charges are given up: nobody expects them any more. */
const LONGEST_WAIT_MS = 23 * 3_600_000;

const refused = (code: RefusalCode) => ({ success: false, code, error: REFUSALS[code] }) as const;

/** Why a member may not charge saved cards, or null. Office staff need the right `can_autopay`. */
export function whyMayNotCharge(member: Membership): RefusalCode | null {
  if (!isStaff(member)) return 'admin_required';
  return member.role === 'admin' || member.can_autopay ? null : 'autopay_not_enabled';
}

/**
 * Charges an invoice's total to its client's saved card or bank account, at most once. Doesn't check who asked for the
 * charge. If this function throws, nothing was charged.
 */
export async function chargeInvoice(given: PaymentContext, invoice: Row<'invoices'>): Promise<ChargeAnswer> {
  try {
    return await charge({ ...given, deadline: AbortSignal.timeout(PROCESSOR_MS) }, invoice);
  } catch (error) {
    if (error instanceof Refusal) return refused(error.code as RefusalCode);
    throw error;
  }
}

async function charge(cards: PaymentContext, invoice: Row<'invoices'>): Promise<ChargeAnswer> {
  refuseIfAny(invoice.status === 'processing' ? 'race_condition' : whyNotOwed(invoice));
  for (let tries = 0; tries < 3; tries++) {
    const answer = await tryCharge(cards, invoice);
    if (answer) return answer;
  }
  return refused('checkout_active');
}

/** Returns null if something has changed before the charge began: then it has to be prepared again. */
async function tryCharge(cards: PaymentContext, invoice: Row<'invoices'>): Promise<ChargeAnswer | null> {
  const [{ merchant, authority }, running] = await Promise.all([
    payerOf(cards, invoice),
    runningPayment(cards, invoice.id),
  ]);
  const terms = await paymentTerms(cards.server, invoice, merchant, [authority.brand]);
  const { amount, currency, routing, uses_credit } = terms;
  if (!coversCharge(authority, amount))
    return { ...refused('amount_exceeds_limit'), limit_cents: authority.max_amount_cents! };

  // A running payment may still take the money, even if the processor can't be asked about it.
  refuseIfAny(
    await makeWayForPayment(cards, running).catch(() =>
      running?.via === 'charge' ? 'race_condition' : 'checkout_active',
    ),
  );

  // An intent moves no money until it is confirmed. Before that, `beginPayment` stores its id.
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
      return refuseProcessorError(error);
    });
  const payment = { intent_id: intent.id, via: 'charge' } as const;
  const claim = { ...payment, invoice_id: invoice.id, amount_cents: amount, uses_credit };
  if (!(await beginPayment(cards, claim))) return null;
  // From here on the money may have moved. If the outcome isn't known, `check-card-payments` finds it out.
  return confirmIfWanted(cards, invoice, payment, intent).catch((error: Error) => {
    console.error(`The outcome of ${intent.id} is not known yet: ${error.message}`);
    return PROCESSING;
  });
}

/** Confirms a charge again whose outcome is unknown. The processor never asks the bank twice. */
export async function resumeCharge(cards: PaymentContext, payment: CardPayment): Promise<void> {
  if ((await refreshPayment(cards, payment)) !== 'open') return;
  const read = cards.server.from('invoices').select().eq('id', payment.invoice_id);
  const { data: invoice } = await read.single().throwOnError();
  const isOwed = !whyNotOwed(invoice) && toCents(invoice.total_amount) === payment.amount_cents;
  if (!isOwed || Date.now() - Date.parse(payment.created_at) > LONGEST_WAIT_MS) {
    await closePayment(cards, payment);
    return;
  }
  const intent = await processorOf(cards).paymentIntents.retrieve(payment.intent_id);
  await confirmIfWanted(cards, invoice, payment, intent);
}

/**
 * Takes the money. If AutoPay isn't possible any more, or the client has saved another card, cancels the charge and
 * returns null. If the client stops AutoPay just after this check, `stopAutopay` cancels the charge.
 */
async function confirmIfWanted(
  cards: PaymentContext,
  invoice: Row<'invoices'>,
  payment: PaymentRef,
  { payment_method }: Stripe.PaymentIntent,
): Promise<ChargeAnswer | null> {
  const payer = await payerOf(cards, invoice).catch((error: unknown) => {
    if (error instanceof Refusal) return null;
    throw error;
  });
  if (payer && payer.authority.platform_payment_method_id === idOf(payment_method))
    return confirm(cards, payment, payer.authority);
  await closePayment(cards, payment);
  return null;
}

/** The business and the client's saved card or bank account. Throws if it may not be charged now. */
async function payerOf({ server }: PaymentContext, invoice: Row<'invoices'>) {
  const merchant = await merchantOf(server, invoice.user_id);
  refuseIfAny(whyNotOnline(merchant));
  if (!invoice.client_id) throw refusal('client_missing');
  const { data: authority } = await server
    .from('payment_authorities')
    .select('*, autopay_state')
    .match({ merchant_id: merchant.id, client_id: invoice.client_id, mandate_status: 'active' })
    .maybeSingle<Authority>()
    .throwOnError();
  if (!authority) throw refusal('setup_required');
  if (merchant.card_payments_disabled && !isBankDebit(authority.brand))
    throw refusal('card_payments_disabled');
  if (authority.autopay_state !== 'on')
    throw refusal(authority.platform_payment_method_id ? 'setup_required' : 'legacy_authority_invalid');
  return { merchant, authority };
}

async function confirm(
  cards: PaymentContext,
  payment: PaymentRef,
  authority: Authority,
): Promise<ChargeAnswer> {
  let intent: Stripe.PaymentIntent;
  try {
    intent = await processorOf(cards).paymentIntents.confirm(payment.intent_id, {
      off_session: true,
      mandate: authority.platform_mandate_id ?? undefined,
      // The processor requires this for methods that open another page. Nobody is sent there.
      return_url: cards.env('SITE_URL'),
      expand: ['latest_charge'],
    });
  } catch (error) {
    if (!isTurnedDown(error)) throw error;
    const isDeclined = error instanceof Stripe.errors.StripeCardError;
    const status = isDeclined ? await recordPayment(cards, payment, 'failed') : await giveUp(cards, payment);
    if (isForGood(error)) await endAuthority(cards, authority);
    return answerFor(status, declineOf(error, isDeclined));
  }
  const status = await recordPayment(cards, payment, statusOfIntent(intent, 'charge'), intent);
  if (status !== 'open') return answerFor(status, refused('stripe_error'));
  // The client would have to approve the payment, but isn't there.
  return answerFor(await giveUp(cards, payment), refused('authentication_required'));
}

/** Records an open payment as failed. Any other status stays. */
async function giveUp(cards: PaymentContext, payment: PaymentRef): Promise<PaymentStatus> {
  const status = await refreshPayment(cards, payment);
  if (status !== 'open') return status;
  const end = await recordPayment(cards, payment, 'failed');
  // Only to keep the processor's list tidy: nobody will confirm it.
  await cancelAtProcessor(cards, payment).catch(() => {});
  return end;
}

/** Whether the saved card or account will never take a charge again. */
const isForGood = ({ code = '', decline_code = '' }: Decline): boolean =>
  code.endsWith('mandate_invalid') ||
  ['expired_card', 'incorrect_cvc', 'lost_card', 'stolen_card', 'pickup_card'].some((reason) =>
    [code, decline_code].includes(reason),
  );

/**
 * Ends AutoPay, so that the client can be invited to set it up again. If this fails, the next refused charge ends it.
 */
async function endAuthority(
  { server }: PaymentContext,
  { id, platform_payment_method_id }: Authority,
): Promise<void> {
  const end = server.from('payment_authorities').update({ mandate_status: 'revoked' });
  // Changes nothing if the client has saved another card meanwhile.
  await end.match({ id, platform_payment_method_id });
}

function answerFor(status: PaymentStatus, failure: ChargeAnswer): ChargeAnswer {
  if (status === 'succeeded') return { success: true, status };
  // The charge was cancelled at this very moment, such as by `stopAutopay`.
  if (status === 'canceled') return refused('setup_required');
  return status === 'failed' ? failure : PROCESSING;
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

import Stripe from 'stripe';
import { Refusal } from '../_shared/answer.ts';
import type { PayoutAnswer, PayoutRequest } from '../_shared/cards/accountWire.ts';
import { type PaymentContext, isTurnedDown, processorOf, sentenceOf } from '../_shared/cards/processor.ts';
import type { Merchant } from '../_shared/cards/terms.ts';
import { limit } from '../_shared/limits.ts';
import { currentOffer, whyChanged } from './offer.ts';
import {
  claimRequest,
  unansweredRequest,
  releaseRequest,
  type StoredRequest,
  storeAnswer,
  storedRequest,
} from './requests.ts';

// Together they stay below the 15 seconds that the app waits.
const LOOKING_MS = 5000;
const PAYING_MS = 8000;
/** A payout that the processor doesn't list after this long was never made. */
const SETTLING_MS = 2 * 60_000;

const refused = (code: string, message?: string) => ({ success: false, code, message }) as const;

/** Pays out what the owner confirmed, at most once for each request id. */
export async function payOut(
  cards: PaymentContext,
  merchant: Merchant,
  request: PayoutRequest,
): Promise<PayoutAnswer> {
  const { server } = cards;
  const stripeAccount = merchant.stripe_account_id;
  if (!stripeAccount) return refused('nothing_available');
  const looking = { ...cards, deadline: AbortSignal.timeout(LOOKING_MS) };

  const open = await unansweredRequest(server, merchant.id);
  if (open) await settle(looking, stripeAccount, open);
  const first = await storedRequest(server, merchant.id, request.requestId);
  if (first?.answer) return answerAgain(looking, stripeAccount, first.answer);

  await limit(server, { kind: 'payout', subject: merchant.id, most: 30, minutes: 60 });
  const claim = await claimRequest(server, merchant.id, request);
  if (!claim) return refused('payout_settling');

  // Forgets a request that paid nothing, as the app sends the same id again after a refusal.
  const obstacle = await currentOffer(looking, merchant).then(
    (offer) => whyChanged(request, offer),
    () => 'too_slow',
  );
  if (obstacle) {
    await releaseRequest(server, claim);
    return refused(obstacle);
  }

  const { amount, currency, destination, requestId } = request;
  let payout: Stripe.Payout;
  try {
    payout = await processorOf({ ...cards, deadline: AbortSignal.timeout(PAYING_MS) }).payouts.create(
      { amount, currency, destination, method: 'instant', metadata: { request_id: requestId } },
      // Each try needs a new key, or the processor would repeat an earlier refusal.
      { stripeAccount, idempotencyKey: `payout-${requestId}-${claim.created_at}` },
    );
  } catch (error) {
    const isForbidden = error instanceof Stripe.errors.StripePermissionError;
    if (!isForbidden && !isTurnedDown(error)) return refused('payout_unconfirmed');
    await releaseRequest(server, claim);
    return isTurnedDown(error)
      ? refused(error.code ?? 'stripe_error', sentenceOf(error))
      : refused('platform_not_permitted');
  }
  // If the answer can't be stored, the next request finds the payout at the processor.
  await storeAnswer(server, claim, answerOf(payout)).catch(() => {});
  return answerOf(payout);
}

/** Finds out what became of a request whose answer never came. */
async function settle(cards: PaymentContext, stripeAccount: string, open: StoredRequest): Promise<void> {
  const begun = Date.parse(open.created_at);
  // Begins a little earlier, as the processor's clock may differ from ours.
  const created = { gte: Math.floor((begun - SETTLING_MS) / 1000) };
  const payouts = await processorOf(cards)
    .payouts.list({ created, limit: 100 }, { stripeAccount })
    .autoPagingToArray({ limit: 1000 })
    .catch(() => {
      throw new Refusal('payout_settling');
    });
  const made = payouts.find(({ metadata }) => metadata?.request_id === open.request_id);
  if (made) await storeAnswer(cards.server, open, answerOf(made));
  else if (Date.now() - begun > SETTLING_MS) await releaseRequest(cards.server, open);
}

/** The first answer, unless the bank has since sent the money back. */
async function answerAgain(
  cards: PaymentContext,
  stripeAccount: string,
  first: PayoutAnswer,
): Promise<PayoutAnswer> {
  if (!first.success) return first;
  return processorOf(cards)
    .payouts.retrieve(first.payoutId, {}, { stripeAccount })
    .then(answerOf, () => first);
}

function answerOf({
  id,
  status,
  amount,
  currency,
  arrival_date,
  application_fee_amount,
}: Stripe.Payout): PayoutAnswer {
  if (status === 'failed' || status === 'canceled') return refused('payout_failed');
  const fee = application_fee_amount ?? undefined;
  return { success: true, payoutId: id, amount, currency, arrivalDate: arrival_date, fee };
}

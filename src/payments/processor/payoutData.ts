import { z } from 'zod';
import { getClient } from '@/core/backend/state';
import { logger } from '@/core/logging/logger';
import { functionRefusalOf, replyOf } from '@/core/net';
import { randomUuid } from '@/platform/uuid';
import {
  OFFER_CHANGED,
  PAYOUT_UNKNOWN,
  type PayoutOffer,
  type PayoutRequest,
} from '../../../supabase/functions/_shared/cards/accountWire.ts';

export type { PayoutOffer };

export type PayoutOutcome =
  | { kind: 'paid'; amount: number; currency: string; arrivalDate: number | null; fee: number | null }
  | { kind: 'changed' }
  | { kind: 'refused'; code: string; message: string | null }
  /** The money may have been paid out. */
  | { kind: 'unconfirmed' };

const QUOTE_MS = 20_000;
const PAYOUT_TIMEOUT_MS = 60_000;

export const newPayoutRequestId = randomUuid;

const Available = z.object({ success: z.literal(true), available: z.literal(true) });
const Offer = z.object({
  amount: z.int().positive(),
  currency: z.string().regex(/^[a-z]{3}$/),
  destination: z.string().min(1),
  destinationLabel: z.string().min(1),
  feeEstimate: z.number().nonnegative().catch(0),
});

const anyNumber = z.number().nullable().catch(null);
const anyText = z.string().nullable().catch(null);
const Paid = z.object({
  success: z.literal(true),
  payoutId: z.string(),
  amount: anyNumber,
  currency: anyText,
  arrivalDate: anyNumber,
  fee: anyNumber,
});
const NotPaid = z.object({ code: anyText, message: anyText }).catch({ code: null, message: null });

export const parseQuote = (reply: unknown): PayoutOffer | null =>
  (Available.safeParse(reply).success && Offer.safeParse(reply).data) || null;

/** Null also after a failure: the offer is only an extra. */
export async function loadInstantQuote(): Promise<PayoutOffer | null> {
  try {
    return parseQuote(
      await replyOf(getClient().functions.invoke('instant-payout/quote', { body: {} }), QUOTE_MS),
    );
  } catch {
    return null;
  }
}

/** Never throws. Can be repeated with the same `requestId` without paying twice. */
export async function payOutInstantly(offer: PayoutOffer, requestId: string): Promise<PayoutOutcome> {
  const { amount, currency, destination } = offer;
  const body: PayoutRequest = { amount, currency, destination, requestId };
  let reply: unknown;
  try {
    reply = await replyOf(getClient().functions.invoke('instant-payout/create', { body }), PAYOUT_TIMEOUT_MS);
  } catch (failure) {
    const refusal = functionRefusalOf(failure);
    if (refusal) return notPaid(refusal.body);
    logger.logEvent('instant_payout_unconfirmed', { reason: 'timeout' });
    return { kind: 'unconfirmed' };
  }
  const { data: paid } = Paid.safeParse(reply);
  if (!paid) return notPaid(reply);
  logger.logEvent('instant_payout_paid', { amount: paid.amount, currency: paid.currency });
  const { arrivalDate, fee } = paid;
  return {
    kind: 'paid',
    amount: paid.amount ?? amount,
    currency: paid.currency ?? currency,
    arrivalDate,
    fee,
  };
}

function notPaid(reply: unknown): PayoutOutcome {
  const { code, message } = NotPaid.parse(reply);
  logger.logEvent('instant_payout_not_paid', { code });
  if (!code || PAYOUT_UNKNOWN.includes(code)) return { kind: 'unconfirmed' };
  return OFFER_CHANGED.includes(code) ? { kind: 'changed' } : { kind: 'refused', code, message };
}

import { loadQuoteParties, markSentByText } from '@/booking/quote/quoteData';
import { openQuoteInMessages } from '@/booking/quote/sending';
import type { QuoteToBook } from '@/booking/types';
import { getBusinessToday } from '@/core/businessDay';
import { getCachedBusinessId } from '@/core/identity';
import { dataOf } from '@/core/net';
import { withAuthRetry } from '@/core/session';
import type { TextKey } from '@/i18n/messages';
import { sendInvoiceEmail } from '@/invoicing/invoiceEmail';
import { updateQuote } from '@/invoicing/quotes/quoteRows';
import { prepareDraftQuoteValidity, redateQuote, type RedatePlan } from '@/invoicing/quotes/validityData';
import { endSeason, type SeasonEndSummary } from '@/jobs/series/endSeason';
import { billingEmailOf } from '../../../supabase/functions/_shared/documents/records';
import { fetchPlanOfQuote } from '../firstVisitData';
import { quoteForBooking } from '../quoteForBooking';
import type { SeasonalAgreement } from '../types';

// What the user can do with an agreement. The actions never throw: `messageKey` tells the user what went wrong.

export type OfferActionResult<Value = void> = { ok: true; value: Value } | { ok: false; messageKey: TextKey };

const WRITE_MS = 10_000;
const DONE = { ok: true, value: undefined } as const;
const refused = (messageKey: TextKey) => ({ ok: false, messageKey }) as const;

/** Why the first visit of an accepted offer can't be booked, or null. Throws when its plan can't be read. */
export async function firstVisitRefusal(
  businessId: string | null,
  quoteId: string,
  startDate: string,
): Promise<TextKey | null> {
  if (startDate < getBusinessToday()) return 'quickAdd.seasonalStartPassed';
  if (!businessId) return 'common.dbErrSessionNeedsRefresh';
  const plan = await fetchPlanOfQuote(businessId, quoteId);
  if (plan?.billing_status !== 'active') return 'client.quoteNeedsReview';
  return plan.root_job_id ? 'client.seasonalAlreadyBooked' : null;
}

/** The quote for the booking wizard, for an agreement's first visit. */
export async function prepareFirstVisit({
  quote,
}: Pick<SeasonalAgreement, 'quote'>): Promise<OfferActionResult<QuoteToBook>> {
  const booking = quote && quoteForBooking(quote);
  if (!booking?.seasonalTerms) return refused('client.quoteNeedsReview');
  const { start_date } = booking.seasonalTerms;
  const refusal = await firstVisitRefusal(getCachedBusinessId(), booking.id, start_date).catch(
    () => 'common.connectionRetry' as const,
  );
  return refusal ? refused(refusal) : { ok: true, value: booking };
}

export async function endAgreement(planId: string, summary: SeasonEndSummary): Promise<OfferActionResult> {
  const result = await endSeason(planId, summary);
  return result.ok ? DONE : result;
}

/** Refused once the client has accepted. */
export async function withdrawOffer(quoteId: string): Promise<OfferActionResult> {
  const businessId = getCachedBusinessId();
  if (!businessId) return refused('common.dbErrSessionNeedsRefresh');
  const withdrawal = updateQuote(quoteId, businessId, { status: 'void' }).is('accepted_at', null);
  try {
    const withdrawn = await dataOf(withdrawal.select('id'), WRITE_MS);
    return withdrawn.length ? DONE : refused('seasonals.withdrawRefused');
  } catch {
    return refused('quotes.voidError');
  }
}

const NOT_SENT = {
  waiting: 'invoices.emailWaits',
  unconfirmed: 'quotes.resendUnconfirmed',
  failed: 'quotes.resendError',
} as const;

/**
 * E-mails the offer, for the first time or again. Returns `ok: false` also if the e-mail will only be sent later, or if
 * it may have been sent.
 */
export async function emailOffer(quoteId: string): Promise<OfferActionResult> {
  if (!(await prepareDraftQuoteValidity(quoteId))) return refused('quoteExpiry.saveFailed');
  const outcome = await withAuthRetry(() => sendInvoiceEmail(quoteId)).catch(() => null);
  if (outcome?.code === 'missing_client_email') return refused('contracts.errNoEmail');
  const kind = outcome?.kind ?? 'failed';
  return kind === 'sent' ? DONE : refused(NOT_SENT[kind]);
}

/** Whether the offer can only go by text, from the user's phone. */
export const goesToPhoneOnly = ({ client }: Pick<SeasonalAgreement, 'client'>): boolean =>
  !billingEmailOf(client) && !!client?.phone;

/** Opens a text message with the offer, for the first time or again. */
export async function textOffer({
  quote,
  clientId,
}: Pick<SeasonalAgreement, 'quote' | 'clientId'>): Promise<OfferActionResult> {
  const businessId = getCachedBusinessId();
  if (!businessId) return refused('common.dbErrSessionNeedsRefresh');
  if (!quote?.share_token) return refused('quotes.noShareLink');
  if (!(await prepareDraftQuoteValidity(quote.id))) return refused('quoteExpiry.saveFailed');
  const parties = await loadQuoteParties(businessId, clientId).catch(() => null);
  if (!parties) return refused('common.connectionRetry');
  // Only a sent offer can be accepted.
  if (!(await markSentByText(quote.id).catch(() => false))) return refused('quotes.resendError');
  const { id, invoice_number: invoiceNumber, share_token: shareToken } = quote;
  await openQuoteInMessages({ ...parties, id, invoiceNumber, shareToken });
  return DONE;
}

interface RedateOutcome {
  /** The new last day. */
  until: string;
  /** Whether the e-mail went out. */
  sent: boolean;
  /** It may have been sent. */
  unconfirmed?: true;
  /** It will be sent later. */
  waiting?: true;
}

/**
 * Gives a sent offer a new last day, which stays if the new e-mail fails. `plan`: the new last day that the user has
 * confirmed.
 */
export async function redateOffer(
  quoteId: string,
  validDays: number | null,
  plan?: RedatePlan,
): Promise<OfferActionResult<RedateOutcome>> {
  const redated = await redateQuote(quoteId, { valid_days: validDays }, undefined, plan);
  if (!redated) return refused('quoteExpiry.redateFailed');
  const email = await emailOffer(quoteId);
  const problem = email.ok ? null : email.messageKey;
  return {
    ok: true,
    value: {
      until: redated.until,
      sent: email.ok,
      ...(problem === NOT_SENT.unconfirmed && { unconfirmed: true }),
      ...(problem === NOT_SENT.waiting && { waiting: true }),
    },
  };
}

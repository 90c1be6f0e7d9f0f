/*
 * Turns rows of quotes, plans, bills and visits into one sorted list of agreements, and sums,
 * groups and schedules the result. `buildAgreements` indexes the rows, builds an entry per plan
 * and per season offer still without one, and adds `autoPay` once both kinds are together. The
 * stage of an entry drives the rest: its place in the list, its section, whether it counts in the
 * totals and whether coming bills are shown. No state is kept here, and the current day is handed
 * in as `today`.
 */
import { Temporal } from 'temporal-polyfill';
import { isIsoDay } from '@/core/businessDay';
import { compareTexts } from '@/core/compareTexts';
import { BILLED_PLAN_STATES, isOneOf } from '@/core/states';
import { canBookQuote, isSeasonOffer } from '@/invoicing/quoteRules';
import { coversCharge } from '../../supabase/functions/_shared/billing/autopayLimit';
import { isOverdue } from '../../supabase/functions/_shared/invoices/dueDays';
import {
  type SeasonalQuoteTerms,
  seasonalQuoteTerms,
} from '../../supabase/functions/_shared/invoices/seasonTerms';
import { lastVisitDate } from './schedule';
import type {
  AutoPayState,
  SeasonalPaymentMethod,
  SeasonalAgreement,
  SeasonalBill,
  SeasonalClient,
  SeasonalPlan,
  SeasonalQuote,
  SeasonalStage,
  SeasonalVisit,
} from './types';

// Merges the business's season offers and plans into one list of agreements, for the screens.

type Quote = Pick<SeasonalQuote, 'status' | 'accepted_at' | 'quote_meta'>;

/** The accepted quotes, except season offers: those become plans. */
export const visibleAcceptedQuotes = <Row extends Quote>(quotes: readonly Row[]): Row[] =>
  quotes.filter((quote) => canBookQuote(quote) && !isSeasonOffer(quote));

const seasonEndDate = lastVisitDate;

/** A bill whose payment failed is overdue at once. `today` is the business's day. */
export const isOverdueBill = (bill: Parameters<typeof isOverdue>[0], today: string): boolean =>
  (bill.status === 'failed' && !bill.paid_at) || isOverdue(bill, today);

interface SeasonRows {
  quotes: readonly SeasonalQuote[];
  plans: readonly SeasonalPlan[];
  bills: readonly SeasonalBill[];
  visits: readonly SeasonalVisit[];
  clients: Readonly<Record<string, SeasonalClient | undefined>>;
  /**
   * Without these rows, `autoPay` is null in each agreement.
   */
  savedPayments?: readonly SeasonalPaymentMethod[];
  /** Today, in the business's time zone. */
  today: string;
}

/** An agreement for each plan, and for offers that have no plan yet. */
export function buildAgreements(rows: SeasonRows): SeasonalAgreement[] {
  const { quotes, plans, clients, today } = rows;
  const quoteById = new Map(quotes.map((quote) => [quote.id, quote]));
  // Quotes that became plans. Their offers are skipped below, or a season would be listed twice.
  const planned = new Set(plans.map((plan) => plan.origin_quote_id));
  const bills = byPlan(rows.bills);
  const visits = byPlan(rows.visits);

  const agreed = plans.map((plan) => {
    const quote = quoteById.get(plan.origin_quote_id ?? '') ?? null;
    const client = clients[plan.client_id] ?? null;
    return ofPlan(plan, quote, client, bills.get(plan.id) ?? [], visits.get(plan.id) ?? [], today);
  });
  const offered = quotes.flatMap((quote) => {
    const terms = seasonalQuoteTerms(quote.quote_meta);
    if (!terms || !quote.client_id || planned.has(quote.id)) return [];
    return ofOffer(quote, terms, quote.client_id, clients[quote.client_id] ?? null);
  });
  const saved = new Map(rows.savedPayments?.map((payment) => [payment.client_id, payment]));
  return [...agreed, ...offered]
    .map((agreement) => ({ ...agreement, autoPay: autoPayOf(agreement, saved.get(agreement.clientId)) }))
    .sort(compareAgreements);
}

/**
 * Null means that the client has no saved payment method. A pause counts before the limit: a
 * paused method reads "paused" even if the monthly amount is over it.
 */
function autoPayOf(
  { monthlyAmountCents, billingStatus }: Unpaid,
  saved?: SeasonalPaymentMethod,
): AutoPayState | null {
  if (!saved) return null;
  if (saved.autopay_state === 'paused') return 'paused';
  // Once billing is completed, no charge is left that could exceed the limit. An offer's
  // `billingStatus` is null, so its monthly amount is checked too.
  const areBillsLeft = billingStatus !== 'completed';
  return areBillsLeft && !coversCharge(saved, monthlyAmountCents) ? 'over_limit' : 'on';
}

type Unpaid = Omit<SeasonalAgreement, 'autoPay'>;

/**
 * Lists the rows by plan in one pass and in their given order. Rows without a plan are dropped.
 */
function byPlan<Row extends { seasonal_plan_id: string | null }>(rows: readonly Row[]): Map<string, Row[]> {
  const lists = new Map<string, Row[]>();
  for (const row of rows) {
    if (!row.seasonal_plan_id) continue;
    const list = lists.get(row.seasonal_plan_id);
    if (list) list.push(row);
    else lists.set(row.seasonal_plan_id, [row]);
  }
  return lists;
}

function ofPlan(
  plan: SeasonalPlan,
  quote: SeasonalQuote | null,
  client: SeasonalClient | null,
  allBills: readonly SeasonalBill[],
  unsortedVisits: readonly SeasonalVisit[],
  today: string,
): Unpaid {
  // Void bills are gone from here on: they count neither as overdue nor as paid, and the bill
  // schedule doesn't show them. `filter` makes a new array, so sorting leaves the caller's rows
  // alone.
  const bills = allBills.filter(({ status }) => status !== 'void').sort(compareBills);
  const overdueBills = bills.filter((bill) => isOverdueBill(bill, today));
  const visits = [...unsortedVisits].sort((a, b) => compareTexts(dayOf(a), dayOf(b)));
  // Still in date order, so the first one from today on is the next visit. An undated visit
  // compares as '', which is before any day, so it is never the next one.
  const open = visits.filter(({ status }) => status === 'pending');
  const completed = visits.filter(({ status }) => status === 'completed');
  // The plan's counter and its completed visits can differ, and the higher one counts: a counter
  // of 3 with 5 completed visits gives 5.
  const visitsCompleted = Math.max(plan.visits_completed, completed.length);
  // Visits that were dropped don't hold the season open: with 8 of 10 completed and none pending,
  // all is done. That is also so for a plan without any visits.
  const isAllDone = visitsCompleted >= plan.total_visits || !open.length;
  return {
    ...planStanding(plan, isAllDone, overdueBills.length > 0),
    ...ofTerms(plan),
    ...ofQuote(quote),
    key: plan.id,
    planId: plan.id,
    quoteId: plan.origin_quote_id,
    clientId: plan.client_id,
    client,
    workAt: plan.root?.property?.address_text || quote?.work_at || null,
    visitsCompleted,
    paymentsMade: plan.payments_made,
    amountBilledCents: plan.amount_billed_cents,
    nextBillingDate: isOneOf(BILLED_PLAN_STATES, plan.billing_status) ? plan.next_billing_date : null,
    billingStatus: plan.billing_status,
    since: quote?.accepted_at ?? plan.created_at,
    bills,
    paidBills: bills.filter(({ status, paid_at }) => status === 'paid' || paid_at).length,
    overdueBills,
    visits,
    nextVisit: open.find((visit) => dayOf(visit) >= today) ?? null,
    lastVisit: completed.at(-1) ?? null,
  };
}

type Standing = Pick<SeasonalAgreement, 'stage' | 'endedReason'>;

/**
 * A cancelled plan has ended, whatever its bills or visits. One whose billing is completed ends
 * only when its visits are done too; until then the later tests decide. A plan without a root job
 * is "book" even with an overdue bill, so "attention" is left for booked plans.
 */
export function planStanding(
  plan: Pick<SeasonalPlan, 'billing_status' | 'root_job_id'>,
  isAllDone: boolean,
  hasOverdueBill: boolean,
): Standing {
  if (plan.billing_status === 'cancelled') return { stage: 'ended', endedReason: 'cancelled' };
  if (plan.billing_status === 'completed' && isAllDone) return { stage: 'ended', endedReason: 'finished' };
  if (!plan.root_job_id) return { stage: 'book', endedReason: null };
  return { stage: hasOverdueBill ? 'attention' : 'active', endedReason: null };
}

function ofOffer(
  quote: SeasonalQuote,
  terms: SeasonalQuoteTerms,
  clientId: string,
  client: SeasonalClient | null,
): Unpaid {
  // Worked out before the object is built, because an ended offer shows no next billing date.
  const standing = offerStanding(quote);
  return {
    ...standing,
    ...ofTerms(terms),
    ...ofQuote(quote),
    key: quote.id,
    planId: null,
    quoteId: quote.id,
    clientId,
    client,
    workAt: quote.work_at || null,
    visitsCompleted: 0,
    paymentsMade: 0,
    amountBilledCents: 0,
    nextBillingDate: standing.stage === 'ended' ? null : terms.next_billing_date,
    billingStatus: null,
    since: quote.last_sent_at ?? quote.created_at,
    bills: [],
    paidBills: 0,
    overdueBills: [],
    visits: [],
    nextVisit: null,
    lastVisit: null,
  };
}

/**
 * Void and draft are tested first, so `accepted_at` doesn't matter for them. An accepted offer is
 * "book", like a plan without a root job.
 */
function offerStanding({ status, accepted_at }: SeasonalQuote): Standing {
  if (status === 'void') return { stage: 'ended', endedReason: 'withdrawn' };
  if (status === 'draft') return { stage: 'draft', endedReason: null };
  return { stage: accepted_at ? 'book' : 'sent', endedReason: null };
}

/** The fields that offers and plans have in common. */
const ofTerms = (terms: SeasonalPlan | SeasonalQuoteTerms) => ({
  serviceType: terms.service_type,
  frequency: terms.frequency,
  totalVisits: terms.total_visits,
  visitPriceCents: terms.visit_price_cents,
  monthlyAmountCents: terms.monthly_amount_cents,
  seasonTotalCents: terms.season_total_cents,
  totalPayments: terms.total_payments,
  billingDay: terms.billing_day,
  startDate: terms.start_date,
  endDate: seasonEndDate(terms.start_date, terms.frequency, terms.total_visits),
});

const ofQuote = (quote: SeasonalQuote | null) => ({
  quoteNumber: quote?.invoice_number ?? null,
  quoteStatus: quote?.status ?? null,
  acceptedAt: quote?.accepted_at ?? null,
  notes: quote?.invoice_note ?? null,
  shareToken: quote?.share_token ?? null,
  quote,
});

const dayOf = ({ scheduled_date }: SeasonalVisit): string => scheduled_date ?? '';

/** Sorts bills without a number last. */
const LAST = Number.MAX_VALUE;

/**
 * Two bills without a number differ by 0, so their issue dates decide.
 */
const compareBills = (a: SeasonalBill, b: SeasonalBill): number =>
  (a.installment_number ?? LAST) - (b.installment_number ?? LAST) ||
  compareTexts(a.issue_date ?? '', b.issue_date ?? '');

/** Ended agreements come last: they are sorted by `since`, the others by `startDate`. */
const STAGE_RANK: Record<SeasonalStage, number> = {
  attention: 0,
  book: 1,
  active: 2,
  sent: 2,
  draft: 2,
  ended: 3,
};

type Ranked = Pick<SeasonalAgreement, 'stage' | 'startDate' | 'since'>;

/**
 * Active, sent and draft share a rank and so mix by start date. On a tie the later `since` comes
 * first, as the swapped arguments turn the order round.
 */
const compareAgreements = (a: Ranked, b: Ranked): number =>
  STAGE_RANK[a.stage] - STAGE_RANK[b.stage] ||
  (a.stage === 'ended' ? 0 : compareTexts(a.startDate, b.startDate)) ||
  compareTexts(b.since, a.since);

export interface SeasonalSummary {
  running: number;
  /** What the booked plans bill each month. */
  monthlyCents: number;
  seasonCents: number;
}

export function summarize(agreements: readonly SeasonalAgreement[]): SeasonalSummary {
  const sumOf = (list: readonly SeasonalAgreement[], field: 'monthlyAmountCents' | 'seasonTotalCents') =>
    list.reduce((total, agreement) => total + agreement[field], 0);
  const running = agreements.filter(({ stage }) => ['active', 'attention', 'book'].includes(stage));
  // A "book" agreement counts for the season but not for the month. With an active, billed plan of
  // 20000 a month and 100000 a season and a "book" one of 15000 and 75000, `monthlyCents` is 20000
  // and `seasonCents` is 175000.
  const billing = running.filter(
    ({ stage, billingStatus }) => stage !== 'book' && isOneOf(BILLED_PLAN_STATES, billingStatus),
  );
  return {
    running: running.length,
    monthlyCents: sumOf(billing, 'monthlyAmountCents'),
    seasonCents: sumOf(running, 'seasonTotalCents'),
  };
}

const SECTION_ORDER = ['needs', 'active', 'sent', 'draft', 'ended'] as const;
export type SeasonalSection = (typeof SECTION_ORDER)[number];

const sectionForStage = (stage: SeasonalStage): SeasonalSection =>
  stage === 'book' || stage === 'attention' ? 'needs' : stage;

/**
 * Agreements keep their given order within a section, and empty sections are left out.
 */
export const groupAgreements = (
  agreements: readonly SeasonalAgreement[],
): { section: SeasonalSection; data: SeasonalAgreement[] }[] =>
  SECTION_ORDER.map((section) => ({
    section,
    data: agreements.filter(({ stage }) => sectionForStage(stage) === section),
  })).filter(({ data }) => data.length);

export type BillScheduleRow =
  | { kind: 'issued'; number: number; bill: SeasonalBill }
  | { kind: 'upcoming'; number: number; date: string; amountCents: number };

/** The issued bills, then the coming ones unless the season has ended. */
export function billSchedule(agreement: SeasonalAgreement): BillScheduleRow[] {
  const { bills, stage, nextBillingDate, billingDay, totalPayments, paymentsMade } = agreement;
  // Bills without a number are counted on from the highest one: 1, 2, none, none become 1, 2, 3,
  // 4. The 0 covers an empty list, for which `Math.max` would give -Infinity.
  let last = Math.max(0, ...bills.map((bill) => bill.installment_number ?? 0));
  const issued = bills.map((bill): BillScheduleRow => {
    return { kind: 'issued', number: bill.installment_number ?? ++last, bill };
  });
  if (stage === 'ended' || !isIsoDay(nextBillingDate)) return issued;

  // Each coming date is counted from this one, then moved to the billing day. Temporal shortens a
  // day that the month doesn't have: day 31 gives April 30, then May 31 again.
  const first = Temporal.PlainDate.from(nextBillingDate);
  const count = Math.max(0, totalPayments - paymentsMade);
  // The last payment takes what the even ones leave. With a season of 100000, 68000 billed, 17000
  // a month and 4 of 6 payments made, 32000 is left: number 5 is 17000, and number 6 is 32000 -
  // 17000 = 15000.
  const left = Math.max(0, agreement.seasonTotalCents - agreement.amountBilledCents);
  const monthly = agreement.monthlyAmountCents;
  const upcoming = Array.from({ length: count }, (_, index): BillScheduleRow => {
    const isLast = index === count - 1;
    return {
      kind: 'upcoming',
      number: paymentsMade + index + 1,
      date: first.add({ months: index }).with({ day: billingDay }).toString(),
      amountCents: isLast ? Math.max(0, left - monthly * index) : Math.min(monthly, left),
    };
  });
  return [...issued, ...upcoming];
}

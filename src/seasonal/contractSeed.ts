import type { ContractPlanSeed, SeasonalAgreement } from './types';

/** The season's figures for its contract. Null for an offer. */
export const agreementContractSeed = (agreement: SeasonalAgreement): ContractPlanSeed | null =>
  agreement.planId ? planOrOfferSeed(agreement) : null;

/** Like `agreementContractSeed`, but also for an offer. An offer has no plan yet, so `id` is the quote's. */
export function planOrOfferSeed(agreement: SeasonalAgreement): ContractPlanSeed | null {
  const id = agreement.planId ?? agreement.quoteId;
  if (!id) return null;
  return {
    id,
    origin_quote_id: agreement.quoteId,
    service_type: agreement.serviceType,
    frequency: agreement.frequency,
    start_date: agreement.startDate,
    total_payments: agreement.totalPayments,
    total_visits: agreement.totalVisits,
    monthly_amount_cents: agreement.monthlyAmountCents,
    season_total_cents: agreement.seasonTotalCents,
    billing_day: agreement.billingDay,
    next_billing_date: agreement.nextBillingDate,
    // Counts the issued bills, paid or not. The first billing date is this many months before `next_billing_date`.
    payments_made: agreement.paymentsMade,
  };
}

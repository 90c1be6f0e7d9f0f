import type { ContractPlanSeed, SeasonalAgreement } from './types';

/** What a contract for a booked season is written from. Null for an offer. */
export const agreementContractSeed = (agreement: SeasonalAgreement): ContractPlanSeed | null =>
  agreement.planId ? contractSeedOf(agreement) : null;

/** The same for offers too. An offer's seed has the quote's id, as there is no plan yet. */
export function contractSeedOf(agreement: SeasonalAgreement): ContractPlanSeed | null {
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
    // The bills issued so far, paid or not: the next bill's date has moved on with each of them.
    payments_made: agreement.paymentsMade,
  };
}

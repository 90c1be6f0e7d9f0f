import { getBusinessToday } from '@/core/businessDay';
import { fromCents, toCents } from '@/core/money';
import { isMeaningful, sumLines } from '@/invoicing/lines/lineItems';
import { toPricedLine } from '@/invoicing/lines/linesToBook';
import { seasonProblemText } from '@/seasonal/format';
import { cadenceDays, computeBillingSchedule, lastVisitDate, seasonProblem } from '@/seasonal/schedule';
import { businessZone } from '../derived';
import { seasonalBookingStartTime, seasonVisitCount } from '../season';
import type { Wizard, WizardState } from '../types';
import { quoteAmounts, type TaxParties } from '@/invoicing/quotes/quotePricing';

export function offersSeason(w: Wizard): boolean {
  const { isSeasonalQuote, seasonal } = w.store.get();
  return isSeasonalQuote && seasonal && seasonVisitCount(w) > 0;
}

/** The quote of a whole season, as one item. Throws a message for the owner if the season can't be offered. */
export function seasonOffer(w: Wizard, parties: TaxParties) {
  const terms = offeredTerms(w);
  const price = fromCents(terms.season_total_cents);
  const item = {
    description: scopeOf(w.store.get()),
    price,
    unit_price: fromCents(terms.visit_price_cents),
    quantity: terms.total_visits,
    unit: 'visit',
  };
  // The monthly bills add up to exactly this price, so tax never comes on top.
  return { items: [item], quote_meta: terms, ...quoteAmounts(price, parties, true) };
}

/** "Mowing", or "Mowing (Mowing + Edging)" for several lines. */
function scopeOf({ serviceName, lines }: WizardState): string {
  const named = lines.map(({ description }) => description.trim()).filter(Boolean);
  return named.length > 1 ? `${serviceName} (${named.join(' + ')})` : serviceName;
}

function offeredTerms(w: Wizard) {
  const { serviceName, lines, date, finish, billingDay, frequency: chosen } = w.store.get();
  const frequency = chosen ?? 'Weekly';
  const daysApart = cadenceDays(frequency);
  const visits = seasonVisitCount(w);
  const visitPriceCents = toCents(sumLines(lines));
  const bills = computeBillingSchedule(date, billingDay, visits, daysApart, visitPriceCents);
  const lastVisit = lastVisitDate(date, frequency, visits) ?? date;
  const problem = seasonProblem({ ...bills, visits, lastVisit }, getBusinessToday(), date, finish);
  if (problem) throw new Error(seasonProblemText(problem));

  return {
    type: 'seasonal',
    service_type: serviceName,
    // What is done at each visit
    lines: lines.filter(isMeaningful).map(toPricedLine),
    frequency,
    freq_days: daysApart,
    total_visits: visits,
    visit_price_cents: visitPriceCents,
    start_date: date,
    start_time: seasonalBookingStartTime(w),
    end_date: finish,
    billing_day: billingDay,
    monthly_amount_cents: bills.monthlyAmountCents,
    total_payments: bills.totalPayments,
    season_total_cents: bills.seasonTotalCents,
    next_billing_date: bills.firstBillingDate,
    last_bill_cents: bills.lastBillCents,
    last_billing_date: bills.lastBillingDate,
    last_visit_date: lastVisit,
    tzid: businessZone(w),
  };
}

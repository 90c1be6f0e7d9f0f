import { Temporal } from 'temporal-polyfill';
import { toCents } from '../../supabase/functions/_shared/money.ts';
import type { NewRow } from '../rows.ts';

/**
 * Returns the `seasonal_plans` rows of the seasons that these jobs belong to. The rows are as they would be before the
 * first bill. `withBillsSoFar` adds the bills.
 */
export function demoSeasons(jobs: NewRow<'jobs'>[], today: Temporal.PlainDate): NewRow<'seasonal_plans'>[] {
  const seasons = Object.values(Object.groupBy(jobs, (job) => job.seasonal_plan_id ?? ''));
  return seasons.flatMap((visits) => {
    const [first] = visits!;
    if (!first?.seasonal_plan_id) return [];
    // Seasons are billed on the 1st or on the 15th of each month. This takes a day that wasn't within the last week, so
    // that a season that began a week ago has had no bill yet.
    const billing_day = today.day <= 8 ? 15 : 1;
    const firstBill = today.with({ day: billing_day }).add({ months: billing_day === 1 ? 1 : 0 });
    return {
      id: first.seasonal_plan_id,
      user_id: first.user_id,
      client_id: first.client_id!,
      root_job_id: first.id,
      service_type: first.service_type!,
      frequency: first.frequency!,
      start_date: first.scheduled_date!,
      next_billing_date: firstBill.toString(),
      visits_completed: visits!.filter((visit) => visit.payment_status === 'prepaid').length,
      billing_day,
      ...inBills(
        toCents(first.price),
        visits!.length,
        billsUntil(visits!.at(-1)!.scheduled_date!, firstBill),
      ),
    };
  });
}

/** Adds a bill for each month since the season's first visit. Also returns the days on which the bills went out. */
export function withBillsSoFar(plan: NewRow<'seasonal_plans'>) {
  const next = Temporal.PlainDate.from(plan.next_billing_date!);
  const { months } = Temporal.PlainDate.from(plan.start_date).until(next, { largestUnit: 'months' });
  const money = inBills(plan.visit_price_cents, plan.total_visits, plan.total_payments + months);
  return {
    plan: {
      ...plan,
      ...money,
      payments_made: months,
      amount_billed_cents: money.monthly_amount_cents * months,
    },
    billingDays: Array.from({ length: months }, (_, i) => next.subtract({ months: months - i })),
  };
}

/** The terms of a weekly season, as its offer holds them. */
export function offeredSeason(
  service_type: string,
  price: number,
  visits: number,
  start: Temporal.PlainDate,
) {
  const firstBill = start.with({ day: 1 }).add({ months: start.day === 1 ? 0 : 1 });
  const lastVisit = start.add({ weeks: visits - 1 }).toString();
  return {
    type: 'seasonal',
    service_type,
    frequency: 'Weekly',
    start_date: start.toString(),
    end_date: lastVisit,
    billing_day: 1,
    next_billing_date: firstBill.toString(),
    ...inBills(toCents(price), visits, billsUntil(lastVisit, firstBill)),
  };
}

/** The number of monthly bills. The last one is on or before the last visit. */
const billsUntil = (lastVisit: string, firstBill: Temporal.PlainDate): number =>
  firstBill.until(lastVisit, { largestUnit: 'months' }).months + 1;

function inBills(visit_price_cents: number, total_visits: number, total_payments: number) {
  const season_total_cents = visit_price_cents * total_visits;
  return {
    total_visits,
    total_payments,
    visit_price_cents,
    season_total_cents,
    monthly_amount_cents: Math.ceil(season_total_cents / total_payments),
  };
}

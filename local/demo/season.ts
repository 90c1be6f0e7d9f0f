import type { Temporal } from 'temporal-polyfill';
import { toCents } from '../../supabase/functions/_shared/money.ts';
import type { NewRow } from '../rows.ts';

/** The plans behind visits that belong to a season. No bill was due yet. */
export function demoSeasons(jobs: NewRow<'jobs'>[], today: Temporal.PlainDate): NewRow<'seasonal_plans'>[] {
  const seasons = Object.values(Object.groupBy(jobs, (job) => job.seasonal_plan_id ?? ''));
  return seasons.flatMap((visits) => {
    const [first] = visits!;
    if (!first?.seasonal_plan_id) return [];
    // Bills go out on the 1st or the 15th: here on the one that lies ahead since the first visit.
    const billing_day = today.day <= 8 ? 15 : 1;
    const firstBill = today.with({ day: billing_day }).add({ months: billing_day === 1 ? 1 : 0 });
    const total_payments =
      firstBill.until(visits!.at(-1)!.scheduled_date!, { largestUnit: 'months' }).months + 1;
    const visit_price_cents = toCents(first.price);
    const season_total_cents = visit_price_cents * visits!.length;
    return {
      id: first.seasonal_plan_id,
      user_id: first.user_id,
      client_id: first.client_id!,
      root_job_id: first.id,
      service_type: first.service_type!,
      frequency: first.frequency!,
      start_date: first.scheduled_date!,
      next_billing_date: firstBill.toString(),
      total_visits: visits!.length,
      visits_completed: visits!.filter((visit) => visit.payment_status === 'prepaid').length,
      total_payments,
      billing_day,
      visit_price_cents,
      monthly_amount_cents: Math.ceil(season_total_cents / total_payments),
      season_total_cents,
    };
  });
}

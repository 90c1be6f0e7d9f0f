import { getClient } from '@/core/backend/state';
import { getBusinessToday } from '@/core/businessDay';
import { dataOf } from '@/core/net';
import { seasonalQuoteTerms } from '../../supabase/functions/_shared/invoices/seasonTerms';
import { isOverdueBill, planStanding } from './agreements';
import { BILLED_PLAN_STATES } from '@/core/states';

/**
 * Counts the seasons to book and the running ones with an overdue bill. Open apps ask each minute, so seasons that are
 * over and paid aren't read.
 */
export async function countWaitingSeasons(businessId: string): Promise<number> {
  const [offers, unbooked, unpaid] = await Promise.all([
    fetchUnplanned(businessId),
    fetchUnbooked(businessId),
    fetchUnpaid(businessId),
  ]);
  const agreed = offers.filter(({ quote_meta }) => seasonalQuoteTerms(quote_meta));
  const today = getBusinessToday();
  const late = unpaid.filter((plan) => {
    const isAllDone = plan.visits_completed >= plan.total_visits || !plan.open.length;
    const isLate = plan.bills.some((bill) => isOverdueBill(bill, today));
    return planStanding(plan, isAllDone, isLate).stage === 'attention';
  });
  return agreed.length + unbooked.length + late.length;
}

/** The accepted offers that have no plan yet. */
const fetchUnplanned = (businessId: string) =>
  dataOf(
    getClient()
      .from('invoices')
      .select('quote_meta, plan:seasonal_plans!seasonal_plans_origin_quote_id_fkey(id)')
      .match({ user_id: businessId, type: 'quote' })
      .eq('quote_meta->>type', 'seasonal')
      .notIn('status', ['draft', 'void'])
      .not('accepted_at', 'is', null)
      .not('client_id', 'is', null)
      .is('plan', null),
  );

const fetchUnbooked = (businessId: string) =>
  dataOf(
    getClient()
      .from('seasonal_plans')
      .select('id')
      .eq('user_id', businessId)
      .in('billing_status', BILLED_PLAN_STATES)
      .is('root_job_id', null),
  );

const fetchUnpaid = (businessId: string) =>
  dataOf(
    getClient()
      .from('seasonal_plans')
      .select(
        `root_job_id, billing_status, visits_completed, total_visits, open:jobs!jobs_seasonal_plan_id_fkey(id),
        bills:invoices!invoices_seasonal_plan_id_fkey!inner(status, issue_date, due_date, paid_at, processing_at,
          seasonal_plan_id)`,
      )
      .eq('user_id', businessId)
      .neq('billing_status', 'cancelled')
      .notIn('bills.status', ['paid', 'void'])
      .is('bills.paid_at', null)
      .match({ 'open.status': 'pending', 'open.archived': false })
      .limit(1, { referencedTable: 'open' }),
  );

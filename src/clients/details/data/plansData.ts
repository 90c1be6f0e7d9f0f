import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { BILLED_PLAN_STATES } from '@/core/states';

/** The seasonal plan with the latest start among those that are still billed, or null. */
export const fetchContractPlan = (businessId: string, clientId: string) =>
  dataOf(
    getClient()
      .from('seasonal_plans')
      .select(`id, origin_quote_id, service_type, frequency, start_date, total_payments, total_visits,
        monthly_amount_cents, season_total_cents, billing_day, next_billing_date, payments_made,
        root:jobs!seasonal_plans_root_job_id_fkey(property:client_properties(address_text))`)
      .match({ client_id: clientId, user_id: businessId })
      .in('billing_status', BILLED_PLAN_STATES)
      .order('start_date', { ascending: false })
      .limit(1)
      .maybeSingle(),
  );

export const fetchPrepaidBalances = (businessId: string, clientId: string) =>
  dataOf(
    getClient()
      .from('prepaid_balances')
      .select('id, service_type, total_visits, used_visits')
      .match({ client_id: clientId, user_id: businessId, status: 'active' }),
  );

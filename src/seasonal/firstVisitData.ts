import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';

const READ_MS = 8000;

/** The plan that came from an accepted offer, or null. It has a `root_job_id` once its first visit is booked. */
export const fetchPlanOfQuote = (businessId: string, quoteId: string) =>
  dataOf(
    getClient()
      .from('seasonal_plans')
      .select('root_job_id, billing_status')
      .match({ user_id: businessId, origin_quote_id: quoteId })
      .maybeSingle(),
    READ_MS,
  );

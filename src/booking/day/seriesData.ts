import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';

const READ_MS = 8000;
const MOST_VISITS = 200;
const MOST_BALANCES = 50;

/**
 * A client's open recurring visits from today on, and their prepaid work. Null if there are too many to read them all.
 */
export async function fetchSeriesRecords(businessId: string, clientId: string, today: string) {
  const ofClient = { user_id: businessId, client_id: clientId };
  const [visits, balances] = await Promise.all([
    dataOf(
      getClient()
        .from('jobs')
        .select('*')
        .match({ ...ofClient, status: 'pending' })
        .gte('scheduled_date', today)
        .not('archived', 'is', true)
        .not('frequency', 'is', null)
        .order('scheduled_date')
        .limit(MOST_VISITS),
      READ_MS,
    ),
    dataOf(
      getClient()
        .from('prepaid_balances')
        .select('service_type, price_per_visit_cents')
        .match({ ...ofClient, status: 'active' })
        .limit(MOST_BALANCES),
      READ_MS,
    ),
  ]);
  return visits.length < MOST_VISITS && balances.length < MOST_BALANCES ? { visits, balances } : null;
}

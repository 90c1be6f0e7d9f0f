import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { piecesOf } from '@/core/piecesOf';
import { readAllPages } from '@/core/readAllPages';
import type { ComposerClient, ComposerJob, ComposerOptions } from './types';

const IDS_PER_READ = 100;

/** Without a `clientId`, fetches all active clients. */
export const fetchClients = (businessId: string, clientId?: string | null): Promise<ComposerClient[]> =>
  readAllPages(() =>
    getClient()
      .from('clients')
      .select('id, name, phone, phones, email, invoice_email, address_text, use_whatsapp')
      .match({ user_id: businessId, ...(clientId && { id: clientId }) })
      .not('archived', 'is', true)
      .order('id'),
  );

/** For a reschedule, fetches the moved visits in any status. Otherwise, pending visits. */
export async function fetchJobs(businessId: string, options: ComposerOptions): Promise<ComposerJob[]> {
  const { clientId, isReschedule, jobIds = [] } = options;
  const jobs = () =>
    getClient()
      .from('jobs')
      .select('id, client_id, scheduled_date, status, day_told_at, service_type, property_id')
      .match({ user_id: businessId, ...(clientId && { client_id: clientId }) })
      .not('archived', 'is', true)
      .order('id');
  if (!isReschedule) return readAllPages(() => jobs().eq('status', 'pending'));
  const reads = piecesOf([...new Set(jobIds)], IDS_PER_READ).map((ids) => dataOf(jobs().in('id', ids)));
  return (await Promise.all(reads)).flat();
}

export async function fetchSeasonalClientIds(businessId: string): Promise<string[]> {
  const plans = await readAllPages(() =>
    getClient()
      .from('seasonal_plans')
      .select('id, client_id, billing_status')
      .eq('user_id', businessId)
      .order('id'),
  );
  return plans
    .filter(({ billing_status }) => billing_status !== 'cancelled')
    .flatMap(({ client_id }) => client_id ?? []);
}

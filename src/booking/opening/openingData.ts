/*
 * Reads what the wizard needs about clients, services, homes and jobs from the backend. Each read
 * passes one query to `dataOf` with the same `READ_MS` limit. The two reads of a client's visits
 * start from one shared query, so a rule about which visits count is changed there once.
 */
import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';

export const READ_MS = 8000;

/**
 * Null covers both a missing client and one without a preferred day; a stored 0 comes through as
 * 0.
 */
export const fetchPreferredDay = async (clientId: string): Promise<number | null> =>
  (
    await dataOf(
      getClient().from('clients').select('preferred_day_of_week').eq('id', clientId).maybeSingle(),
      READ_MS,
    )
  )?.preferred_day_of_week ?? null;

/** How often the client wants to be visited. Null once they have a series. */
export async function fetchClientFrequencyDays(clientId: string): Promise<number | null> {
  // The filters on `series` only thin out the embedded jobs, so a client without a repeating job
  // still comes back, with an empty list. One job is enough, since only emptiness is tested.
  const client = await dataOf(
    getClient()
      .from('clients')
      .select('service_frequency_days, series:jobs!jobs_client_id_fkey(id)')
      .eq('id', clientId)
      .eq('series.archived', false)
      .not('series.frequency', 'is', null)
      .limit(1, { referencedTable: 'series' })
      .maybeSingle(),
    READ_MS,
  );
  // With 14 stored, a client with an unarchived repeating job gives null, and one without gives
  // 14.
  return client?.series.length ? null : (client?.service_frequency_days ?? null);
}

export const fetchService = async (businessId: string, name: string) =>
  dataOf(
    getClient()
      .from('user_services')
      .select('is_one_off, default_frequency, duration_minutes')
      .eq('user_id', businessId)
      .eq('service_name', name)
      .maybeSingle(),
    READ_MS,
  );

/**
 * Ids without a profile are absent from the result, so match rows by `id`, not by position.
 */
export const fetchHomes = async (userIds: string[]) =>
  dataOf(getClient().from('profiles').select('id, home_lat, home_lng').in('id', userIds), READ_MS);

/** Null when there is no such job. */
export const fetchDayOfJob = async (businessId: string, jobId: string): Promise<string | null> =>
  (
    await dataOf(
      getClient()
        .from('jobs')
        .select('scheduled_date')
        .eq('user_id', businessId)
        .eq('id', jobId)
        .maybeSingle(),
      READ_MS,
    )
  )?.scheduled_date ?? null;

/** Site visits for quotes say nothing about a client's usual work. */
const visitsOf = <Columns extends string>(businessId: string, clientId: string, columns: Columns) =>
  getClient()
    .from('jobs')
    .select(columns)
    .eq('user_id', businessId)
    .eq('client_id', clientId)
    .is('quote_visit_id', null)
    .eq('archived', false);

export const checkPendingVisit = async (businessId: string, clientId: string): Promise<boolean> =>
  (await dataOf(visitsOf(businessId, clientId, 'id').eq('status', 'pending').limit(1), READ_MS)).length > 0;

/**
 * `id` settles ties, so equal dates can't change which three visits are picked. Visits without
 * `completed_at` come last.
 */
export const fetchLastVisits = async (businessId: string, clientId: string) =>
  dataOf(
    visitsOf(businessId, clientId, 'service_type, price, duration_minutes, extra_items, unit_line_items')
      .eq('status', 'completed')
      .order('completed_at', { ascending: false, nullsFirst: false })
      .order('scheduled_date', { ascending: false })
      .order('id', { ascending: false })
      .limit(3),
    READ_MS,
  );

import { getClient } from '@/core/backend/state';
import { resolveBusinessTz } from '@/core/businessDay';
import { dataOf } from '@/core/net';
import { getJobTimeVisits, refreshJobTimeVisits } from './store/jobVisits';
import { currentScope } from './store/lists';
import { averageVisitMinutes } from '@/jobs/times/recordedVisits';

export interface OnSiteAverage {
  avgMinutes: number;
  samples: number;
}

export interface OnSiteMatch {
  serviceType?: string;
  /** Null for the client's main address. */
  propertyId?: string | null;
  hasHelper?: boolean;
}

const MOST_JOBS = 20;
const READ_MS = 10_000;

/** How long the client's jobs that fit `match` usually take. Null when that isn't known, or can't be read. */
export async function getClientAverageOnSiteMinutes(
  clientId: string,
  match?: OnSiteMatch,
): Promise<OnSiteAverage | null> {
  const business = currentScope()?.business;
  if (!business || !clientId) return null;
  try {
    const jobs = await fetchLastJobs(business, clientId, match);
    if (!jobs.length) return null;
    const ids = jobs.map(({ id }) => id);
    await refreshJobTimeVisits(ids);
    return averageVisitMinutes(jobs, await getJobTimeVisits(ids), resolveBusinessTz());
  } catch {
    return null;
  }
}

/** Leaves out jobs with extra services or billed units, as their length varies. */
function fetchLastJobs(business: string, clientId: string, match?: OnSiteMatch) {
  let query = getClient()
    .from('jobs')
    .select('id, started_at, completed_at, assigned_to, helper_id, scheduled_date, duration_minutes')
    .match({ user_id: business, client_id: clientId, status: 'completed' })
    .not('archived', 'is', true)
    .is('extra_items', null)
    .is('unit_line_items', null);
  if (match) {
    const { serviceType, propertyId, hasHelper } = match;
    if (serviceType !== undefined) query = query.eq('service_type', serviceType);
    query = propertyId ? query.eq('property_id', propertyId) : query.is('property_id', null);
    query = hasHelper ? query.not('helper_id', 'is', null) : query.is('helper_id', null);
  }
  return dataOf(query.order('scheduled_date', { ascending: false }).limit(MOST_JOBS), READ_MS);
}

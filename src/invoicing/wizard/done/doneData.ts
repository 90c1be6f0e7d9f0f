import { resolveFutureVisit } from '../../invoiceVisits';
import { combineSeriesCheckRows } from '@/jobs/series/clientSeries';
import { getClient } from '@/core/backend/state';
import { getBusinessToday } from '@/core/businessDay';
import { getCachedBusinessId } from '@/core/identity';
import { dataOf } from '@/core/net';
import { getCachedJobs } from '@/core/offline/caches';
import { t } from '@/i18n/messages';
import { doneChange } from '@/jobs/doneChange';
import { updateJobsOnline } from '@/jobs/writes/writeOnline';
import { fetchReminders, HAS_EMAIL } from '@/app/firstRun/setupData';
import type { BilledJob } from '../../types';

const READ_MS = 8000;
const MOST_VISITS = 50;

/**
 * The days of this invoice's payment reminders, or "blocked" while the business can't be paid. Null unless it is the
 * first invoice with reminders.
 */
export async function fetchRemindersIfFirst(
  businessId: string,
  invoiceId: string,
): Promise<number[] | 'blocked' | null> {
  const reminded = getClient()
    .from('invoices')
    .select('id, client:clients!inner(id)')
    .match({ user_id: businessId, type: 'invoice' })
    .or(`id.eq.${invoiceId},status.not.in.(draft,void)`)
    .eq('client.reminders_enabled', true)
    .or(HAS_EMAIL, { referencedTable: 'client' })
    .limit(2);
  const [reminders, [first, another]] = await Promise.all([
    fetchReminders(businessId),
    dataOf(reminded, READ_MS),
  ]);
  if (first?.id !== invoiceId || another) return null;
  return reminders === 'blocked' || Array.isArray(reminders) ? reminders : null;
}

/**
 * Looks for the client's visits from today on, except the billed one. Includes those that the phone hasn't sent yet. If
 * `propertyId` is undefined, `nextVisit` may be at any address.
 */
export async function fetchFutureVisit(
  clientId: string,
  billedJobId: string,
  service?: string | null,
  propertyId?: string | null,
) {
  const businessId = getCachedBusinessId();
  if (!businessId) throw new Error('not_signed_in');
  const today = getBusinessToday();
  const read = getClient()
    .from('jobs')
    .select(
      'id, user_id, client_id, property_id, scheduled_date, start_time, service_type, status, seasonal_plan_id, archived',
    )
    .match({ user_id: businessId, client_id: clientId, status: 'pending' })
    .gte('scheduled_date', today)
    .not('archived', 'is', true)
    .order('scheduled_date')
    .order('start_time', { nullsFirst: false })
    .order('id')
    .limit(MOST_VISITS);
  const [stored, cached] = await Promise.all([dataOf(read, READ_MS), getCachedJobs()]);
  const { rows } = combineSeriesCheckRows(stored, cached, businessId, clientId);
  // The billed job is left out here, not in the query: the phone's copy of the jobs may hold it too, and the query
  // would fail with a standalone job's id, which is no UUID.
  const coming = rows.filter((row) => row.id !== billedJobId && (row.scheduled_date ?? '') >= today);
  return resolveFutureVisit(coming, service, propertyId);
}

/** Only for a visit that is pending. */
export async function completeChargedJob(visit: BilledJob): Promise<void> {
  const rows = await updateJobsOnline([visit.id], doneChange(visit).patch, (update) =>
    update.eq('user_id', getCachedBusinessId() ?? ''),
  );
  if (!rows.length) throw new Error(t('invoiceWizard.couldNotCompleteJob'));
}

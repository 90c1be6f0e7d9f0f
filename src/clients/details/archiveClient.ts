import { confirmDialog, toastError } from '@/core/dialogs';
import { getClient } from '@/core/backend/state';
import { getBusinessToday } from '@/core/businessDay';
import { humanizeDbError } from '@/core/dbErrors';
import { breadcrumb } from '@/core/logging/breadcrumbs';
import { dataAndCountOf } from '@/core/net';
import { cacheClients, changeCachedJobs, getCachedClients } from '@/core/offline/caches';
import { fetchBusinessId } from '@/core/session';
import { BILLED_PLAN_STATES, RESENDABLE_INVOICE_STATUSES } from '@/core/states';
import { tellOfVoidedInvoices } from '@/core/voidedInvoices';
import { t, tPlural } from '@/i18n/messages';
import { isJobOfClient } from '@/jobs/writes/phoneCopy';
import { updateJobsOnline } from '@/jobs/writes/writeOnline';
import { setClientArchived } from '../clientListData';
import { setAutopayPaused } from '../autopayData';

/**
 * Asks the user, then archives the client and pending visits, except seasonal ones, and pauses AutoPay. Returns whether
 * all is done. If a step fails, the steps before it stay done, and another try does the rest.
 */
export async function handleClientDelete(clientId: string): Promise<boolean> {
  if (!clientId) return false;
  breadcrumb('action', 'client_archive', { clientId });
  try {
    const businessId = await fetchBusinessId();
    if (!businessId) return false;
    const [openInvoices, seasons, notDone] = await Promise.all([
      countOpenInvoices(businessId, clientId),
      countBillingSeasons(businessId, clientId),
      countVisitsNotDone(businessId, clientId),
    ]);
    if (!(await confirmArchiving(openInvoices, seasons, notDone))) return false;
    if (!(await setClientArchived(businessId, clientId, true))) {
      toastError(t('client.archiveFailed'));
      return false;
    }
    await cacheClients((await getCachedClients()).filter(({ id }) => id !== clientId));
    await archivePendingVisits(businessId, clientId);
    await setAutopayPaused(businessId, clientId, true);
    return true;
  } catch (error) {
    toastError(humanizeDbError(error, t('client.archiveFailed')));
    return false;
  }
}

async function countOpenInvoices(businessId: string, clientId: string): Promise<number> {
  const { count } = await dataAndCountOf(
    getClient()
      .from('invoices')
      .select('id', { count: 'exact', head: true })
      .match({ client_id: clientId, user_id: businessId })
      .in('status', RESENDABLE_INVOICE_STATUSES)
      // Quotes are in this table too, but nobody owes them.
      .or('type.is.null,type.neq.quote'),
  );
  return count;
}

async function countBillingSeasons(businessId: string, clientId: string): Promise<number> {
  const { count } = await dataAndCountOf(
    getClient()
      .from('seasonal_plans')
      .select('id', { count: 'exact', head: true })
      .match({ client_id: clientId, user_id: businessId })
      .in('billing_status', BILLED_PLAN_STATES)
      // Bills start once the first visit is booked.
      .not('root_job_id', 'is', null),
  );
  return count;
}

/** Visits before today that aren't marked done, though the work may have been done. Archiving removes them too. */
async function countVisitsNotDone(businessId: string, clientId: string): Promise<number> {
  const { count } = await dataAndCountOf(
    getClient()
      .from('jobs')
      .select('id', { count: 'exact', head: true })
      .match({ client_id: clientId, user_id: businessId, status: 'pending', archived: false })
      .is('seasonal_plan_id', null)
      .lt('scheduled_date', getBusinessToday()),
  );
  return count;
}

const confirmArchiving = (openInvoices: number, seasons: number, notDone: number): Promise<boolean> =>
  confirmDialog({
    title: t('client.archiveClient'),
    message: [
      ...(seasons ? [tPlural('client.archiveWarningSeason', seasons)] : []),
      openInvoices ? tPlural('client.archiveWarningUnpaid', openInvoices) : t('client.archiveWarningClean'),
      t('client.archiveWarningBookings'),
      ...(notDone ? [tPlural('client.archiveWarningNotDone', notDone)] : []),
    ].join('\n\n'),
    confirmText: t('client.archiveConfirm'),
    destructive: true,
  });

/** Seasonal visits stay: they end with the agreement. */
async function archivePendingVisits(businessId: string, clientId: string): Promise<void> {
  const visits = await updateJobsOnline(isJobOfClient(clientId), { archived: true }, (update) =>
    update
      .match({ client_id: clientId, user_id: businessId, status: 'pending' })
      .is('seasonal_plan_id', null),
  );
  tellOfVoidedInvoices(visits.filter((visit) => visit.has_voided_invoice).length);
  const archived = new Set(visits.map(({ id }) => id));
  await changeCachedJobs((jobs) => jobs.filter(({ id }) => !archived.has(id)));
}

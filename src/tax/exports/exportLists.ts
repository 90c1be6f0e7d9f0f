import { toDateKey } from '@/core/businessDay';
import { humanizeDbError } from '@/core/dbErrors';
import { toastError } from '@/core/dialogs';
import { fetchBusinessId } from '@/core/session';
import { asFileName, shareCsv } from '@/core/shareCsv';
import { t } from '@/i18n/messages';
import { IncompleteListError, MOST_ROWS } from '../../../supabase/functions/_shared/readAll';
import { fetchClientsToExport, fetchInvoicesToExport, fetchNameAndTaxTerms } from './exportData';
import { clientsCsv, invoicesCsv } from './exportFiles';

// These functions tell the user what went wrong, and never throw.

/** Shares a file of all clients but the archived ones. */
export const exportDataAsCSV = (): Promise<void> =>
  exportList(async (businessId) => {
    const csv = clientsCsv(await fetchClientsToExport(businessId));
    return shareCsv(`Tavrel_Clients_${toDateKey()}.csv`, csv, t('clients.exportDialogTitle'));
  });

export const exportInvoicesAsCSV = (): Promise<void> => exportList(shareInvoices);

/** For accountants too, who aren't signed in to the app. */
export const exportInvoicesOf = (businessId: string): Promise<void> => exportList(shareInvoices, businessId);

async function shareInvoices(businessId: string) {
  const [business, invoices] = await Promise.all([
    fetchNameAndTaxTerms(businessId),
    fetchInvoicesToExport(businessId),
  ]);
  if (!business) throw new Error(t('invoices.exportFailed'));
  if (!invoices.length) return toastError(t('invoices.noDataToExport'));
  const name = asFileName(business.business_name || 'MyBusiness');
  const file = `Tavrel_Invoices_${name}_${toDateKey()}.csv`;
  return shareCsv(file, invoicesCsv(invoices, business), t('invoices.exportAccountantDialogTitle'));
}

async function exportList(
  share: (businessId: string) => Promise<Awaited<ReturnType<typeof shareCsv>> | void>,
  ofBusiness?: string,
): Promise<void> {
  try {
    const businessId = ofBusiness ?? (await fetchBusinessId());
    const outcome = businessId && (await share(businessId));
    if (outcome === 'unavailable') toastError(t('invoices.sharingUnavailable'));
  } catch (failure) {
    const failed = t('invoices.exportFailed');
    const isTooLong = failure instanceof IncompleteListError;
    toastError(
      isTooLong ? t('invoices.exportTooLong', { most: MOST_ROWS }) : humanizeDbError(failure, failed),
    );
  }
}

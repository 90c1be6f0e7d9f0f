import { humanizeDbError } from '@/core/dbErrors';
import { alertDialog, toast } from '@/core/dialogs';
import { breadcrumb } from '@/core/logging/breadcrumbs';
import { isOneOf, SETTLED_OR_SETTLING_STATES } from '@/core/states';
import { t } from '@/i18n/messages';
import { deleteJobRow } from '@/jobs/series/deleteJob';
import { pulseWarning } from '@/platform/haptics';
import { confirmVoidInvoice, voidUnpaidInvoice } from '@/jobs/writes/voidInvoices';
import type { InvoiceHistoryRow } from '../history/types';
import { invoiceIdOf } from '../rows';
import { hideRow, type RowList, showRow, showTitledAlert } from './list';

// Both functions ask first, show their own errors, and never throw.

/** Voids the row's invoice. Its visit can then be invoiced again. An invoice without a visit leaves the list. */
export async function voidInvoice(list: RowList, row: InvoiceHistoryRow): Promise<void> {
  breadcrumb('action', 'void_invoice', { jobId: row.id });
  if (isOneOf(SETTLED_OR_SETTLING_STATES, row.payment_status)) {
    return showTitledAlert('invoices.cannotVoid', t('invoices.cannotVoidBody'));
  }
  if (!(await confirmVoidInvoice(!row._invoiceId))) return;
  pulseWarning();
  if (row._invoiceId) hideRow(list, row);
  else showRow(list, { ...row, payment_status: 'unpaid', invoice_id: null, invoice: null });
  try {
    await voidUnpaidInvoice(invoiceIdOf(row));
  } catch (failure) {
    showRow(list, row);
    void showTitledAlert(
      'invoices.couldNotVoidInvoiceTitle',
      humanizeDbError(failure, t('invoices.voidRefreshRetry')),
    );
  }
  await list.fetchHistory();
}

export const deleteRow = (list: RowList, job: InvoiceHistoryRow): Promise<boolean> =>
  deleteJobRow({
    job,
    feedback: { notify: (title, message) => alertDialog({ title, message }), toastMsg: toast },
    removeRow: (row) => hideRow(list, row),
    restoreRow: (row) => showRow(list, row),
    refresh: list.fetchHistory,
    refreshAfterSuccess: true,
  });

import { useState } from 'react';
import { useOneAtATime } from '@/app/ui/useOneAtATime';
import { getRegionalUrl } from '@/core/backend/state';
import { chooseDialog } from '@/core/dialogs';
import { breadcrumb } from '@/core/logging/breadcrumbs';
import { logger } from '@/core/logging/logger';
import { isOneOf } from '@/core/states';
import { t } from '@/i18n/messages';
import {
  buildPdfInvoiceUrl,
  getInvoiceDownloadUrl,
  getInvoiceViewUrl,
  viewInvoice,
} from '@/app/site/invoiceLinks';
import { isMoneyCommitted } from '@/jobs/job';
import { pulseImpact, pulseSelection, pulseSuccess } from '@/platform/haptics';
import { useSwipeRegistry } from '@/run/cards/swipeRow';
import { textInvoiceFollowUp } from '../../followUp';
import { jobLooksStripePaid } from '../../paidReverts';
import type { InvoiceHistoryRow as Row } from '../history/types';
import { invoiceIdOf } from '../rows';
import { clientNameOf, type RowList, showTitledAlert } from './list';
import { changeStatusWithoutAsking, type HandStatus, updateJobStatus } from './paymentStatus';
import { deleteRow, voidInvoice } from './removal';
import { CHOICE_KEYS, statusChoices } from './statusChoices';

interface Input extends RowList {
  openInvoiceModal: (row: Row, mode: 'send' | 'resend') => void;
}

const tellReadOnly = () => showTitledAlert('term.invoice', t('invoices.statusReadOnly'));

/** The actions for rows of the invoices list, and the rows whose sheets are open. */
export function useJobActions({ openInvoiceModal, ...list }: Input) {
  const swipeRegistry = useSwipeRegistry();
  const [actionSheetJob, setActionSheetJob] = useState<Row | null>(null);
  const [paidSheetJob, setPaidSheetJob] = useState<Row | null>(null);
  const handleVoidInvoice = useOneAtATime((row: Row) => voidInvoice(list, row));

  async function handleStatusPress(row: Row): Promise<void> {
    const status = row.payment_status;
    logger.logEvent('invoice_action', { status, jobId: row.id });
    if (status === 'unpaid') return openInvoiceModal(row, 'send');
    if (isOneOf(['invoiced', 'failed', 'processing', 'paid'], status)) {
      pulseSelection();
      return status === 'paid' ? setPaidSheetJob(row) : setActionSheetJob(row);
    }
    await (getInvoiceViewUrl(row.invoice)
      ? viewInvoice(row.invoice)
      : showTitledAlert('term.invoice', t('invoices.noInvoiceToView')));
  }

  async function handleStatusLongPress(row: Row): Promise<void> {
    const status = row.payment_status;
    if (status === 'processing') return setActionSheetJob(row);
    if (status !== 'paid' && isMoneyCommitted(status)) return tellReadOnly();
    pulseImpact();
    if (status === 'paid' && jobLooksStripePaid(row))
      return showTitledAlert('client.stripePaidTitle', t('client.stripePaidBody'));

    const choices = statusChoices(row);
    const place = await chooseDialog({
      title: t('invoices.updatePaymentStatusTitle'),
      message: t('invoices.movePaymentStatusTo', { name: clientNameOf(row) }),
      items: choices.map((choice) => ({ label: t(CHOICE_KEYS[choice]), destructive: choice === 'void' })),
    });
    const chosen = choices[place ?? -1];
    if (chosen) await (chosen === 'void' ? handleVoidInvoice(row) : updateJobStatus(list, row, chosen));
  }

  async function handleSwipeMarkPaid(row: Row): Promise<void> {
    breadcrumb('action', 'swipe_mark_paid', { jobId: row.id });
    swipeRegistry.close(row.id);
    if (isMoneyCommitted(row.payment_status)) return tellReadOnly();
    pulseSuccess();
    await changeStatusWithoutAsking(list, row, 'paid');
  }

  return {
    swipeRegistry,
    actionSheetJob,
    setActionSheetJob,
    paidSheetJob,
    setPaidSheetJob,
    handleStatusPress,
    handleStatusLongPress,
    handleSwipeMarkPaid,
    handleVoidInvoice,
    updateJobStatus: (row: Row, target: HandStatus) => updateJobStatus(list, row, target),
    handleSwipeDelete: (row: Row) => deleteRow(list, row),
    handleFollowUp: (row: Row) =>
      textInvoiceFollowUp({
        ...row,
        invoice_id: invoiceIdOf(row),
        clientName: row.client?.name,
        phone: row.client?.phone,
      }),
    getInvoicePdfUrl: ({ invoice }: Row) =>
      buildPdfInvoiceUrl(invoice?.share_token, getRegionalUrl()) ?? getInvoiceDownloadUrl(invoice),
  };
}

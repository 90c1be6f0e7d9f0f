import type { TextKey } from '@/i18n/messages';
import { reopenedJobStatus } from '../../paidReverts';
import type { InvoiceHistoryRow } from '../history/types';
import { invoiceIdOf } from '../rows';
import type { HandStatus } from './paymentStatus';

type StatusChoice = HandStatus | 'void';

export const CHOICE_KEYS: Record<StatusChoice, TextKey> = {
  unpaid: 'invoices.holdToInvoice',
  invoiced: 'invoices.holdOwed',
  paid: 'invoices.holdPaid',
  no_invoice: 'invoices.holdWont',
  void: 'invoices.sheet.voidInvoice',
};

/**
 * The states to which the user can move a row. "unpaid" means that the work is still to be invoiced. It isn't offered
 * for work with a sent invoice: that invoice must be voided first.
 */
export function statusChoices(row: InvoiceHistoryRow): StatusChoice[] {
  const isPaid = row.payment_status === 'paid';
  return [
    ...(reopenedJobStatus(row) === 'invoiced' ? [] : ['unpaid' as const]),
    'invoiced',
    'paid',
    ...(!isPaid && !invoiceIdOf(row) ? ['no_invoice' as const] : []),
    ...(!isPaid && row.invoice_id ? ['void' as const] : []),
  ];
}

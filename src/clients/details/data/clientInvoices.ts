import type { ColumnsOf, Row } from '@/core/database';
import { type InvoiceStatus, isOneOf, OWED_INVOICE_STATUSES, type PaymentStatus } from '@/core/states';
import type { JobOrInvoice } from '@/run/cards/workItem';
import { amountOf } from '../../../../supabase/functions/_shared/invoices/amountAsked';
import type { SavedClient } from '../../types';

export const CLIENT_INVOICE_SELECT =
  'id, invoice_number, total_amount, net_amount, fees_passed, status, due_date, issue_date, sent_via, share_token, type, last_sent_at, last_reminded_at, reminders_sent_count, email_status, stripe_payment_intent_id, created_at, above_autopay_limit, work_at';

export type ClientInvoice = Pick<Row<'invoices'>, ColumnsOf<typeof CLIENT_INVOICE_SELECT>>;

/** Whether the invoice still waits to be sent or paid. All others are history. */
export const isOpenClientInvoice = (status?: InvoiceStatus | null): boolean =>
  isOneOf([...OWED_INVOICE_STATUSES, 'processing', 'draft'], status);

const PAYMENT_STATUSES: Record<InvoiceStatus, PaymentStatus> = {
  draft: 'invoiced',
  sent: 'invoiced',
  failed: 'failed',
  processing: 'processing',
  paid: 'paid',
  refunded: 'refunded',
  disputed: 'disputed',
  void: 'unpaid',
};

const clientInvoicePaymentStatus = (status?: InvoiceStatus | null): PaymentStatus =>
  (status && PAYMENT_STATUSES[status]) || 'unpaid';

/** The invoice in the shape that `fromStandaloneInvoice` takes. */
export const clientInvoiceCardRecord = (
  { id, issue_date, share_token: _token, type: _type, created_at: _created, ...invoice }: ClientInvoice,
  client: Pick<SavedClient, 'name' | 'address_text'>,
  service: string,
): JobOrInvoice => ({
  id,
  clientName: client.name,
  address: invoice.work_at || client.address_text,
  price: amountOf(invoice),
  payment_status: clientInvoicePaymentStatus(invoice.status),
  stripe_payment_intent_id: invoice.stripe_payment_intent_id,
  service_type: service,
  scheduled_date: issue_date,
  invoice,
});

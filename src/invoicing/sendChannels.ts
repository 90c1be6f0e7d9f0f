import { type InvoiceStatus, isOneOf, OWED_INVOICE_STATUSES } from '@/core/states';
import { textableNumber } from '../../supabase/functions/_shared/sms/phone';

// Shared with the server, which sends batches of invoices.
export * from '../../supabase/functions/_shared/invoices/sendChannels';

type Delivery = { status?: InvoiceStatus | null; sent_via?: string | null };

/** Whether an invoice is owed, but has reached nobody: there was no way to send it, or its text wasn't delivered. */
export const couldReachNobody = (invoice?: Delivery | null): boolean =>
  invoice?.sent_via === 'none' && isOneOf(OWED_INVOICE_STATUSES, invoice.status);

/** Whether it is long enough to be a phone number at all. */
export const isUsablePhone = (phone?: string | null): boolean => (phone ?? '').replace(/\D/g, '').length >= 8;

/** Whether our shared number can text it. */
export const isTextablePhone = (country: string | null | undefined, phone?: string | null): boolean =>
  !!textableNumber(country, phone);

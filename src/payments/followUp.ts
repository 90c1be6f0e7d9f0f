import { toastError } from '@/core/dialogs';
import type { Embedded } from '@/core/embedded';
import { t } from '@/i18n/messages';
import { firstNameOf } from '@/i18n/names';
import { type InvoiceLinkFields, resolveInvoiceLink } from '@/app/site/invoiceLinks';
import { openSMS } from '@/messaging/handOff';
import { composeMessage } from '@/messaging/templates/store';
import { clientTextWord } from '@/messaging/templates/words';

interface OwedJob {
  clientName?: string | null;
  phone?: string | null;
  service_type?: string | null;
  invoice_id?: string | null;
  invoice?: Embedded<InvoiceLinkFields>;
}

/** Opens a text to the client that asks about the unpaid invoice. */
export async function textInvoiceFollowUp(job: OwedJob): Promise<void> {
  if (!job.phone) return toastError(t('jobCard.noPhoneBody'));
  const { link, invoiceNumber } = await resolveInvoiceLink(job.invoice_id, job.invoice);
  const text = await composeMessage('invoice_follow_up', {
    client_first_name: firstNameOf(job.clientName),
    service: job.service_type || clientTextWord('fallbackService'),
    invoice_number: invoiceNumber,
    link,
  });
  await openSMS(job.phone, text);
}

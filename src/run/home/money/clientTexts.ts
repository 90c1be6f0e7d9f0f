import { toastError } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { firstNameOf } from '@/i18n/names';
import { resolveInvoiceLink } from '@/invoicing/invoiceLinks';
import { openSMS } from '@/messaging/handOff';
import { composeMessage } from '@/messaging/templates/store';
import { clientTextWord } from '@/messaging/templates/words';
import type { HomeScope } from '../scope';
import type { HomeJob } from '../types';
import type { SheetJob } from './sheetJob';

/** Hands the phone a text that asks the client after the invoice. */
export async function textInvoiceFollowUp(job: SheetJob): Promise<void> {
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

export async function messageClient({ toasts }: HomeScope, job: HomeJob): Promise<void> {
  if (job.phone) await openSMS(job.phone, '', '', job.preferWhatsApp);
  else toasts.showToast(t('jobCard.noPhoneBody'));
}

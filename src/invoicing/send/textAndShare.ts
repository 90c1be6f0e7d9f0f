import { round2Money } from '@/core/money';
import { t } from '@/i18n/messages';
import { firstNameOf } from '@/i18n/names';
import { getCurrencySymbol } from '@/i18n/tax';
import { openSMS } from '@/messaging/handOff';
import { type InvoiceTextRoute, textInvoiceFromServer } from '@/messaging/serverInvoiceText';
import { smsReasonText } from '@/messaging/serverSms';
import { buildInvoiceSms } from '@/messaging/templates/invoiceSms';
import { ensureMessageTemplates } from '@/messaging/templates/store';
import { messageAmount } from '@/messaging/templates/words';
import { copyText } from '@/platform/clipboard';
import { shareText } from '@/platform/share';
import { isUsablePhone } from '../sendChannels';
import type { InvoiceLinks, InvoiceSendRequest } from '../types';
import { recordSend } from './sendData';

// A send is recorded before the messaging or sharing app opens, as the phone may then close this app. If recording
// the send fails, the message is still sent.

async function textFor(
  { job, profile, financials, isQuote }: InvoiceSendRequest,
  invoiceNumber: number | null,
  links: InvoiceLinks,
  emailAlsoSent: boolean,
) {
  const symbol = getCurrencySymbol(profile.country);
  return buildInvoiceSms({
    clientName: firstNameOf(job.clients?.name),
    invoiceRef: invoiceNumber?.toString(),
    viewUrl: links.viewUrl,
    businessName: profile.business_name,
    amount: isQuote ? '' : messageAmount(round2Money(financials.clientPays), symbol),
    templates: await ensureMessageTemplates(),
    emailAlsoSent,
    isQuote,
  });
}

/**
 * Texts a document from our shared number, or else lets the user send the text. Returns what the user should be told,
 * if anything. If it throws, the error's message is written for the user too.
 */
export async function openSmsComposer(
  request: InvoiceSendRequest,
  invoiceId: string,
  invoiceNumber: number | null,
  links: InvoiceLinks,
  emailAlsoSent: boolean,
): Promise<string | null> {
  const client = request.job.clients;
  if (!client) throw new Error(t('invoiceWizard.noClientOnJob'));
  const { body, linksOnly } = await textFor(request, invoiceNumber, links, emailAlsoSent);
  const phone = client.phone ?? '';
  if (!isUsablePhone(phone)) {
    const words = await copyText(body || linksOnly).then(
      () => t('invoiceWizard.noValidPhoneCopied'),
      () => t('invoiceWizard.noValidPhone'),
    );
    throw new Error(words);
  }

  const route: InvoiceTextRoute = request.isQuote
    ? { via: 'phone' }
    : await textInvoiceFromServer({
        clientId: client.id,
        invoiceId,
        reminder: false,
        sameAsClientPhone: true,
      });
  // When the server texts an unsent invoice, it records that itself, and removes the record if the text is cancelled.
  const isNoted = emailAlsoSent || (route.via === 'server' && !request.loaded?.last_sent_at);
  if (!isNoted) await recordSend(invoiceId, 'sms').catch(() => {});
  if (route.via === 'unknown') throw new Error(t('sms.invoiceUnconfirmed'));
  if (route.via === 'server') return t(route.held ? 'sms.invoiceTextHeld' : 'sms.invoiceTexted');

  await openSMS(phone, body, linksOnly, !!client.use_whatsapp);
  return route.reason ? t('sms.invoiceFellBack', { reason: smsReasonText(route.reason) }) : null;
}

/** Shares the document's text, or copies it in a browser that can't share. Throws if neither works. */
export async function shareInvoiceLink(
  request: InvoiceSendRequest,
  invoiceId: string,
  invoiceNumber: number | null,
  links: InvoiceLinks,
): Promise<void> {
  const { body, linksOnly } = await textFor(request, invoiceNumber, links, false);
  await recordSend(invoiceId, 'share').catch(() => {});
  // Only a convenience, for apps that the share sheet doesn't list.
  await copyText(linksOnly || body).catch(() => {});
  await shareText(body);
}

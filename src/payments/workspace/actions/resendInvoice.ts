import { sendsEmail } from '@/booking/quote/channels';
import {
  addresseeDelivery,
  addresseeName,
  propertyInvoiceEmailForApp,
  propertyPhoneForApp,
} from '@/clients/properties/addressee';
import { loadInvoicePropertyBillingStrict } from '@/clients/properties/propertyBilling';
import { toast, toastSuccess } from '@/core/dialogs';
import { getCachedBusinessId, isStaff } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { currencySymbol } from '@/core/money';
import { withAuthRetry } from '@/core/session';
import { isOneOf, RESENDABLE_INVOICE_STATUSES } from '@/core/states';
import { t } from '@/i18n/messages';
import { firstNameOf } from '@/i18n/names';
import { loadChannelHints } from '@/invoicing/channelData';
import { sendInvoiceEmail } from '@/invoicing/invoiceEmail';
import { getInvoiceViewUrl } from '@/invoicing/invoiceLinks';
import type { SendChannel } from '@/invoicing/sendChannels';
import { openSMS } from '@/messaging/handOff';
import { type InvoiceTextRoute, textInvoiceFromServer } from '@/messaging/serverInvoiceText';
import { smsReasonText } from '@/messaging/serverSms';
import { buildInvoiceSms } from '@/messaging/templates/invoiceSms';
import { ensureMessageTemplates } from '@/messaging/templates/store';
import { messageAmount } from '@/messaging/templates/words';
import { copyText } from '@/platform/clipboard';
import { shareText } from '@/platform/share';
import { invoiceTextAmount } from '../../../../supabase/functions/_shared/invoices/amountAsked';
import { chooseResendChannel } from './resendChannel';
import { fetchClient, fetchInvoice, fetchSender, recordResend } from './resendData';

type Resend = Awaited<ReturnType<typeof loadResend>>;
type Text = ReturnType<typeof buildInvoiceSms>;

const running = new Set<string>();

const notResendable = () => new Error(t('invoices.statusReadOnly'));

/**
 * Sends an invoice or a quote again as it stands, by the channel that the user picks. `ready` runs right before
 * that question. Returns whether it was sent. Its errors are in words for the user.
 */
export async function resendExistingInvoice(invoiceId: string, ready = () => {}): Promise<boolean> {
  if (running.has(invoiceId)) return false;
  const businessId = getCachedBusinessId();
  if (!businessId || !isStaff()) throw notResendable();
  running.add(invoiceId);
  try {
    const resend = await loadResend(invoiceId, businessId);
    ready();
    const channel = await chooseResendChannel(resend.reach);
    if (channel) await deliver(resend, channel);
    return !!channel;
  } finally {
    running.delete(invoiceId);
  }
}

async function loadResend(invoiceId: string, businessId: string) {
  const invoice = await fetchInvoice(invoiceId, businessId);
  if (!isOneOf(RESENDABLE_INVOICE_STATUSES, invoice.status)) throw notResendable();
  const viewUrl = getInvoiceViewUrl(invoice);
  if (!viewUrl) throw new Error(t('invoices.noInvoiceToView'));

  const clientId = invoice.client_id;
  const [client, billing, hints, sender] = await Promise.all([
    clientId ? fetchClient(clientId, businessId) : null,
    loadInvoicePropertyBillingStrict(invoiceId, businessId, invoice.seasonal_plan_id),
    clientId ? loadChannelHints(clientId) : null,
    // Here it only decides what is offered first.
    fetchSender(businessId).catch(() => null),
  ]);
  const reach = {
    email: propertyInvoiceEmailForApp(client, billing),
    phone: propertyPhoneForApp(client, billing),
    saved: addresseeDelivery(client, billing),
    accountDefault: sender?.default_invoice_delivery,
    lastSentVia: invoice.sent_via,
    hints,
  };
  return { invoice, client, viewUrl, sender, reach, name: addresseeName(client, billing) };
}

async function deliver(resend: Resend, channel: SendChannel): Promise<void> {
  // Worded first, so that nothing has gone out if that fails.
  const text = channel === 'email' ? null : await textFor(resend, channel);
  const isWaiting = sendsEmail(channel) && !(await email(resend));
  if (!text) return;
  // Neither the text nor the record may speak of an e-mail that waits.
  if (isWaiting) return deliver(resend, 'sms');
  await record(resend, channel);
  if (channel !== 'share') return sendText(resend, text);
  await copyText(resend.viewUrl);
  if ((await shareText(text.body || resend.viewUrl)) === 'copied') toast(t('invoices.copiedLink'));
}

async function textFor(
  { invoice, viewUrl, name, sender: known }: Resend,
  channel: SendChannel,
): Promise<Text> {
  const sender = known ?? (await fetchSender(invoice.user_id));
  return buildInvoiceSms({
    clientName: firstNameOf(name),
    invoiceRef: invoice.invoice_number?.toString(),
    viewUrl,
    businessName: sender.business_name,
    amount: messageAmount(invoiceTextAmount(invoice, sender.online_payments_disabled), currencySymbol()),
    templates: await ensureMessageTemplates(),
    emailAlsoSent: channel === 'both',
    isQuote: invoice.type === 'quote',
  });
}

/** Answers whether it has gone. It may have to wait. */
async function email({ invoice }: Resend): Promise<boolean> {
  const { kind, code, reason } = await withAuthRetry(() => sendInvoiceEmail(invoice.id));
  if (kind === 'unconfirmed') throw new Error(t('invoices.resendUnconfirmed'));
  if (kind === 'failed') throw new Error(t('invoiceWizard.emailSendFailedGeneric'));
  if (kind === 'waiting') toast(t('invoices.emailWaits'));
  else if (code !== 'throttled') toastSuccess(t('invoiceWizard.invoiceSent'));
  else toast(t(reason === 'queued' ? 'invoices.emailAlreadyQueued' : 'invoices.resendRecently'));
  return kind === 'sent';
}

/** Before the text is handed over, as the app may be ended while the user is in the other app. */
async function record({ invoice }: Resend, channel: SendChannel): Promise<void> {
  const sentVia = channel === 'both' ? 'email+sms' : channel;
  const isStillOwed = await recordResend(invoice.id, invoice.user_id, sentVia).catch(() => {
    logger.logEvent('invoice_delivery_record_failed', { channel });
    toast(t('invoices.deliveryRecordFailed'));
    return true;
  });
  if (!isStillOwed) throw notResendable();
}

async function sendText({ invoice, client, reach }: Resend, { body, linksOnly }: Text): Promise<void> {
  const phone = reach.phone ?? '';
  const route: InvoiceTextRoute =
    client && invoice.type !== 'quote'
      ? await textInvoiceFromServer({
          clientId: client.id,
          invoiceId: invoice.id,
          reminder: false,
          sameAsClientPhone: phone === (client.phone ?? ''),
        })
      : { via: 'phone' };
  if (route.via === 'unknown') throw new Error(t('sms.invoiceUnconfirmed'));
  if (route.via === 'server')
    return toastSuccess(t(route.held ? 'sms.invoiceTextHeld' : 'sms.invoiceTexted'));
  if (route.reason) toast(t('sms.invoiceFellBack', { reason: smsReasonText(route.reason) }));
  await openSMS(phone, body, linksOnly, !!client?.use_whatsapp);
}

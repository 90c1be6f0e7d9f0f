import { chooseDialog } from '@/core/dialogs';
import { humanizeDbError } from '@/core/dbErrors';
import { embeddedRow } from '@/core/embedded';
import { getCachedCountry, getCachedOnlinePaymentsOff } from '@/core/identity';
import { t } from '@/i18n/messages';
import { firstNameOf } from '@/i18n/names';
import { getCurrencySymbol } from '@/i18n/tax';
import { getInvoiceViewUrl } from '@/app/site/invoiceLinks';
import { sendEmail } from '@/invoicing/send/sendEmail';
import { openSMS } from '@/messaging/handOff';
import { textInvoiceFromServer } from '@/messaging/serverInvoiceText';
import { smsReasonText } from '@/messaging/serverSms';
import { buildInvoiceSms } from '@/messaging/templates/invoiceSms';
import { ensureMessageTemplates } from '@/messaging/templates/store';
import { CLIENT_TEXT_LOCALE, messageAmount } from '@/messaging/templates/words';
import { billingEmailOf } from '../../../supabase/functions/_shared/documents/records';
import { invoiceTextAmount } from '../../../supabase/functions/_shared/invoices/amountAsked';
import type { Closure, OverdueInvoice } from './types';

const CHANNELS = ['sms', 'email', 'both'] as const;

export async function nudge(closure: Closure, invoice: OverdueInvoice): Promise<void> {
  closure.setNotice(null);
  const client = embeddedRow(invoice.clients);
  const phone = client?.phone;
  const email = billingEmailOf(client);
  const channel = phone && email ? await askChannel() : email ? 'email' : 'sms';
  if (!channel) return;
  if (channel !== 'sms' && email) {
    const { notice, hasFailed } = await emailReminder(invoice.id, email);
    if (hasFailed || channel === 'email') return closure.setNotice(notice);
  }
  if (!phone) return closure.setNotice(t('jobCard.noPhoneBody'));
  await textReminder(closure, invoice, phone);
}

async function askChannel(): Promise<(typeof CHANNELS)[number] | undefined> {
  const chosen = await chooseDialog({
    title: t('dayClosure.sendReminderTitle'),
    message: t('dayClosure.sendReminderBody'),
    items: [
      { label: t('dayClosure.reminderSms') },
      { label: t('dayClosure.reminderEmail') },
      { label: t('dayClosure.reminderBoth') },
    ],
  });
  return CHANNELS[chosen ?? -1];
}

/** Returns how it went, in words for the user. */
async function emailReminder(invoiceId: string, email: string) {
  try {
    const { success, unconfirmed, code } = await sendEmail(invoiceId);
    const notice = success
      ? t(code === 'waiting' ? 'invoices.emailWaits' : 'dayClosure.reminderSent', { email })
      : t(unconfirmed ? 'invoiceWizard.emailUnconfirmed' : 'dayClosure.reminderEmailFailed');
    return { notice, hasFailed: !success };
  } catch (failure) {
    return { notice: humanizeDbError(failure, t('dayClosure.reminderEmailFailed')), hasFailed: true };
  }
}

async function textReminder(
  { businessCountry, setNotice }: Closure,
  invoice: OverdueInvoice,
  phone: string,
): Promise<void> {
  const route = await textInvoiceFromServer({
    clientId: invoice.client_id,
    invoiceId: invoice.id,
    reminder: true,
    sameAsClientPhone: true,
  });
  if (route.via === 'server') return setNotice(t(route.held ? 'sms.invoiceTextHeld' : 'sms.invoiceTexted'));
  if (route.via === 'unknown') return setNotice(t('sms.invoiceUnconfirmed'));
  if (route.reason) setNotice(t('sms.invoiceFellBack', { reason: smsReasonText(route.reason) }));

  const client = embeddedRow(invoice.clients);
  const isOnlineOff = getCachedOnlinePaymentsOff();
  const symbol = getCurrencySymbol(businessCountry || getCachedCountry());
  const { body, linksOnly } = buildInvoiceSms({
    isReminder: true,
    clientName: firstNameOf(client?.name),
    invoiceRef: invoice.invoice_number?.toString(),
    viewUrl: getInvoiceViewUrl(invoice),
    lastResortPayUrl: isOnlineOff ? null : invoice.stripe_pay_url || invoice.stripe_autopay_url,
    amount: messageAmount(invoiceTextAmount(invoice, isOnlineOff), symbol),
    templates: await ensureMessageTemplates(),
    locale: CLIENT_TEXT_LOCALE,
  });
  await openSMS(phone, body, linksOnly, client?.use_whatsapp === true);
}

import { toast } from '@/core/dialogs';
import { withAuthRetry } from '@/core/session';
import { t } from '@/i18n/messages';
import { firstNameOf } from '@/i18n/names';
import { sendInvoiceEmail } from '@/invoicing/invoiceEmail';
import { buildInvoiceViewUrl } from '@/app/site/invoiceLinks';
import { openSMS } from '@/messaging/handOff';
import { composeMessage } from '@/messaging/templates/store';
import { clientTextWord } from '@/messaging/templates/words';
import type { QuoteSending, Wizard } from '../types';
import { sendsEmail } from '@/invoicing/delivery/clientChannels';
import { addresseeOf, billingEmailOf } from '../../../supabase/functions/_shared/documents/records';
import { type QuoteWithParties, showStatus } from './createQuote';
import { markSent, markSentByText } from './quoteData';

/** Nobody knows whether the e-mail was sent. */
export class UnconfirmedSendingError extends Error {}

export const logFailure = (what: string) => (failure: unknown) =>
  console.warn(`[quote] ${what} failed:`, (failure as Error).message);

/** Throws if sending fails, and an `UnconfirmedSendingError` if that isn't certain. */
export async function sendQuote(
  w: Wizard,
  quote: QuoteWithParties,
  channel: 'email' | 'sms' | 'both',
): Promise<QuoteSending> {
  const { phone } = quote.client;
  const byEmail = sendsEmail(channel) && !!billingEmailOf(quote.client);
  const byText = channel !== 'email' && !!phone;
  // The owner chose the channel from the phone's copy of the client, which may be outdated.
  if (!byEmail && !byText) throw new Error(`The client can't be reached by ${channel}`);

  if (byEmail) showStatus(w, 'quickAdd.sendingEmail');
  const hasGone = byEmail && (await emailQuote(quote.id));
  if (byText) {
    showStatus(w, 'quickAdd.openingSms');
    if (byEmail && !hasGone) toast(t('invoices.emailWaits'));
    // Mark the quote first: the phone may end this app while the messaging app is open.
    if (!hasGone) await markSentByText(quote.id).catch(logFailure('Marking the text'));
    await openQuoteInMessages(quote, hasGone);
  }
  // The server marks the quote when it sends a waiting e-mail.
  if (!hasGone && !byText) return 'waiting';
  const via = hasGone && byText ? 'email+sms' : hasGone ? 'email' : 'sms';
  await markSent(quote.id, via).catch(logFailure('Marking as sent'));
  return hasGone ? 'sent' : 'texting';
}

/** Opens the messaging app with a text that the owner can send. */
export async function openQuoteInMessages(quote: QuoteWithParties, isAlsoEmailed = false): Promise<void> {
  const { phone, use_whatsapp } = quote.client;
  await openSMS(phone ?? '', await quoteText(quote, isAlsoEmailed), '', use_whatsapp);
}

/** Returns false if the e-mail waits on the server. */
async function emailQuote(id: string): Promise<boolean> {
  const { kind, code } = await withAuthRetry(() => sendInvoiceEmail(id));
  if (kind === 'unconfirmed') throw new UnconfirmedSendingError(t('quotes.resendUnconfirmed'));
  if (kind === 'failed') throw new Error(t('quickAdd.emailSendFailed', { status: code || 'error' }));
  return kind === 'sent';
}

const quoteText = (
  { client, profile, invoiceNumber, shareToken }: QuoteWithParties,
  isAlsoEmailed: boolean,
) =>
  composeMessage(isAlsoEmailed ? 'quote_email_also' : 'quote_send', {
    client_first_name: firstNameOf(addresseeOf(client)),
    business_name: profile.business_name || clientTextWord('fallbackUs'),
    invoice_number: String(invoiceNumber ?? ''),
    link: buildInvoiceViewUrl(shareToken) ?? '',
  });

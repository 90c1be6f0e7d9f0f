/*
 * Sends the document over the chosen channel and boils the results down to one message for the
 * done step. The e-mail goes first, because the text message is worded by whether it went.
 * Failures of either channel become a notice instead of an exception, so `deliver` still returns a
 * finished run.
 */
import { sendsEmail } from '../../../delivery/clientChannels';
import { longToast } from '@/core/dialogs';
import { logger } from '@/core/logging/logger';
import { messageOf } from '@/core/net';
import { t, type TextKey } from '@/i18n/messages';
import { openSmsComposer, shareInvoiceLink } from '../../../send/textAndShare';
import { sendEmail } from '../../../send/sendEmail';
import type { SendChannel } from '../../../sendChannels';
import type { EmailSendResult } from '../../../types';
import { nounOf } from './subSteps';
import type { Finished, Reporter, SavedRun } from './types';

const DONE_TEXTS: Record<SendChannel, TextKey> = {
  share: 'invoiceWizard.nounShareReady',
  sms: 'invoiceWizard.nounTextReady',
  both: 'invoiceWizard.nounEmailedTextReady',
  email: 'invoiceWizard.nounSent',
};

/**
 * Sends a finalised document to its client. It is saved already, so the run ends at the done step even after a failure.
 */
export async function deliver(run: SavedRun, channel: SendChannel, { mark }: Reporter): Promise<Finished> {
  const { request, links } = run;
  const { invoiceId, invoiceNumber } = run.saved;

  let email: EmailSendResult | undefined;
  if (sendsEmail(channel)) {
    mark('email', 'active');
    // A thrown failure takes the shape of a normal result, with its message as the code, so the
    // code below handles both alike.
    email = await sendEmail(invoiceId).catch((failure: unknown) => ({
      success: false,
      code: messageOf(failure),
    }));
    mark('email', hasFailed(email) ? 'failed' : 'done');
  }
  const wasEmailed = !!email?.success;
  // A waiting e-mail has been accepted but has not gone yet, so it needs its own notice and the
  // text must not mention it.
  const isWaiting = email?.code === 'waiting';

  let textNotice: string | null = null;
  if (channel === 'sms' || channel === 'both') {
    const hasGone = wasEmailed && !isWaiting;
    textNotice = await openSmsComposer(request, invoiceId, invoiceNumber, links, hasGone).catch(
      (failure: unknown) => messageOf(failure) || t('invoiceWizard.noValidPhoneCopied'),
    );
  }
  // Without the share sheet, the done step still offers the link.
  if (channel === 'share') await shareInvoiceLink(request, invoiceId, invoiceNumber, links).catch(() => {});

  logger.logEvent('invoice_sent_confirmed', {
    invoiceId,
    via: channel,
    email_failed: hasFailed(email),
    email_unconfirmed: !!email?.unconfirmed,
    sms_notice: !!textNotice,
  });
  // A waiting e-mail gets a notice even when it counts as a success.
  const emailNotice = email && (!wasEmailed || isWaiting) ? t(emailTrouble(email)) : null;
  if (emailNotice) longToast(emailNotice, hasFailed(email) ? 'error' : 'info');
  // Trouble with the e-mail outranks a notice about the text. With "both" and no address on file,
  // the user reads about the address.
  const message = emailNotice ?? textNotice ?? t(DONE_TEXTS[channel], { noun: nounOf(request.isQuote) });
  return { kind: 'finished', message, wasEmailed };
}

/**
 * An unconfirmed e-mail may have arrived, so it does not count as failed: its row turns done and
 * the toast is only informative.
 */
const hasFailed = (email?: EmailSendResult): boolean => !!email && !email.success && !email.unconfirmed;

function emailTrouble({ unconfirmed, code }: EmailSendResult): TextKey {
  // Check this first: an unconfirmed result gets its own text whatever its code says.
  if (unconfirmed) return 'invoiceWizard.emailUnconfirmedAfterSave';
  if (code === 'waiting') return 'invoices.emailWaits';
  return code === 'missing_client_email'
    ? 'invoiceWizard.emailFailedNoAddress'
    : 'invoiceWizard.emailFailedAfterSave';
}

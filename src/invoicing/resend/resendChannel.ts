import { sendsEmail } from '../delivery/clientChannels';
import { chooseDialog } from '@/core/dialogs';
import { logger } from '@/core/logging/logger';
import { t, type TextKey } from '@/i18n/messages';
import type { ChannelHints } from '../channelData';
import { availableChannels, isUsablePhone, resolveDefaultChannel, type SendChannel } from '../sendChannels';
import { isEmailUndeliverable } from '@/clients/emailStatus';

interface Reach {
  email: string | null;
  phone: string | null;
  /** The channel saved for the property or the client. */
  saved: string | null;
  accountDefault?: string | null;
  lastSentVia: string | null;
  hints: ChannelHints | null;
}

const LABEL_KEYS: Record<SendChannel, TextKey> = {
  email: 'quickAdd.email',
  sms: 'quickAdd.sms',
  both: 'quickAdd.both',
  share: 'invoiceWizard.channelShare',
};

/**
 * Asks how to send, with the likeliest channel first. An undeliverable address can't be chosen. If `isFirst`, the user
 * can also answer "told": they have told the client the total.
 */
export async function chooseResendChannel(
  reach: Reach,
  isFirst: boolean,
): Promise<SendChannel | 'told' | null> {
  const { email, hints } = reach;
  const contacts = { hasEmail: !!email, hasPhone: isUsablePhone(reach.phone) };
  const isUndeliverable =
    !!email &&
    isEmailUndeliverable({
      currentEmail: email,
      last: hints?.lastInvoiceEmail,
      change: hints?.emailChange,
      sendsViaOwnerMailbox: hints?.sendsViaOwnerMailbox,
    });
  if (isUndeliverable) logger.logEvent('invoice_email_undelivered_guard', { source: 'resend' });
  const isBlocked = (channel: SendChannel) => isUndeliverable && sendsEmail(channel);

  const first = resolveDefaultChannel({ ...reach, ...contacts, hasEmail: !!email && !isUndeliverable });
  const channels = [first, ...availableChannels(contacts).filter((channel) => channel !== first)];
  const place = await chooseDialog({
    title: t(isFirst ? 'invoices.sheet.sendInvoice' : 'invoices.sheet.sendAgain'),
    message: isUndeliverable ? t('invoiceWizard.emailUndeliveredLine', { email }) : undefined,
    items: [
      ...channels.map((channel) => ({ label: t(LABEL_KEYS[channel]), disabled: isBlocked(channel) })),
      ...(isFirst ? [{ label: t('invoices.clientTold') }] : []),
    ],
  });
  if (isFirst && place === channels.length) return 'told';
  const chosen = channels[place ?? -1];
  return chosen && !isBlocked(chosen) ? chosen : null;
}

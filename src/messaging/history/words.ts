/*
 * Turns the codes stored with messages into words in the app's language, and a status into a
 * colour. The maps hold text keys rather than texts, so each call translates anew and follows a
 * change of language. Null and codes that aren't listed get a general word or tone, not an error.
 */
import type { Tone } from '@/app/ui/tones';
import type { Row } from '@/core/database';
import { t, type TextKey } from '@/i18n/messages';

// The history's words for kinds of messages, channels and statuses.

const STATUS_KEYS = new Map<string | null, TextKey>([
  ['queued', 'phase6.statusQueued'],
  ['pending', 'phase6.statusQueued'],
  ['sent', 'phase6.statusSent'],
  ['delivered', 'phase6.statusDelivered'],
  ['opened', 'phase6.statusOpened'],
  ['bounced', 'phase6.statusBounced'],
  ['failed', 'phase6.statusFailed'],
  ['unsubscribed', 'bulkEmail.unsubscribedPill'],
  ['scheduled', 'sms.statusHeld'],
  ['undelivered', 'sms.statusUndelivered'],
  ['received', 'sms.statusReceived'],
]);

export const statusLabel = (status: string | null): string =>
  t(STATUS_KEYS.get(status) ?? 'phase6.statusUnknown');

/**
 * "shared" has a tone but no word above, as the entry of a shared link brings its own label.
 */
const TONES = new Map<string | null, Tone>([
  ['sent', 'success'],
  ['delivered', 'success'],
  ['opened', 'primary'],
  ['shared', 'primary'],
  ['received', 'primary'],
  ['failed', 'danger'],
  ['bounced', 'danger'],
  ['undelivered', 'danger'],
]);

/**
 * Whatever is still under way, such as "queued", "scheduled" or "prepared", isn't in the map and
 * gets the warning tone, like an unknown status.
 */
export const messageStatusTone = (status: string | null): Tone => TONES.get(status) ?? 'warning';

export function channelLabel(channel: string | null): string {
  if (channel === 'sms' || channel === 'text') return t('phase6.text');
  return t(channel === 'email' ? 'phase6.email' : 'phase6.channelUnknown');
}

/**
 * The template is tested first: a text with the template "invoice_reminder" is a reminder even if
 * its kind is "invoice", and must not be called a sent invoice.
 */
export function smsKindLabel({ kind, template }: Pick<Row<'sms_messages'>, 'kind' | 'template'>): string {
  if (template === 'invoice_reminder') return t('phase6.invoiceReminder');
  if (kind === 'invoice') return t('phase6.invoiceSent');
  if (kind === 'on_my_way') return t('phase6.onMyWayText');
  return t(kind === 'reminder' ? 'phase6.bookingNotice' : 'sms.historyServerText');
}

/** For e-mails in `email_queue` and in `client_messages`. */
export function emailKindLabel(kind: string | null): string {
  if (kind === 'invoice_reminder') return t('phase6.invoiceReminder');
  if (kind === 'invoice') return t('phase6.invoiceSent');
  return t(kind === 'booking' ? 'phase6.bookingNotice' : 'phase6.emailNotice');
}

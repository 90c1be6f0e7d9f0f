import { t, type TextKey } from '@/i18n/messages';
import type { DeviceMessageRecord } from '../notify/deviceHistory';
import type { MessageSources } from './historyData';
import { scheduledLabel } from './moments';
import { channelLabel, emailKindLabel, smsKindLabel, statusLabel } from './words';

export interface MessageHistoryEntry {
  /** Source and id, such as "sms:…". */
  id: string;
  at: string;
  /** The title. Like `channel` and `status`, it is in the app's language. */
  kind: string;
  channel: string;
  status: string;
  /** Decides the colour of the status. */
  statusCode: string | null;
  body?: string;
  subject?: string;
  /** The invoice or quote that was sent. */
  invoiceId?: string | null;
  /** The id of a text that waits on the server and can be cancelled. */
  heldId?: string;
  incoming?: boolean;
}

type SmsText = MessageSources['texts'][number];
type Email = MessageSources['emails'][number];
type Logged = MessageSources['log'][number];
type SentInvoice = MessageSources['invoices'][number];
type Confirmation = MessageSources['confirmations'][number];

const MOST_SHOWN = 100;
/** Two records that are closer than this can be of one message. */
const TWIN_MS = 120_000;

const areTwins = (a: string | null, b: string | null): boolean =>
  Math.abs(Date.parse(a ?? '') - Date.parse(b ?? '')) < TWIN_MS;

/** The client's newest messages, merged from all records. Leaves out second records of a message. */
export function historyEntries(sources: MessageSources, now = Date.now()): MessageHistoryEntry[] {
  const { texts, emails, invoices, confirmations, quotes, textHandoffs, queuedEmails } = sources;
  const textIds = new Set(texts.flatMap(({ twilio_sid }) => twilio_sid ?? []));
  const log = sources.log.filter(
    (row) => row.channel !== 'sms' || !textIds.has(row.provider_message_id ?? ''),
  );
  const records = [...log, ...emails];
  const toldJobs = new Set(records.map(({ job_id }) => job_id));
  // Reminders and receipts have an `invoice_id` too, but don't count as sending the invoice.
  const toldInvoices = new Set(records.map(({ kind, invoice_id }) => kind === 'invoice' && invoice_id));

  const entries = [
    ...texts.filter(({ direction, kind }) => direction === 'out' || kind === 'reply').map(textEntry),
    ...emails.map((email) => emailEntry(email, now)),
    ...log.map(logEntry),
    ...invoices
      .filter((invoice) => !toldInvoices.has(invoice.id) && !wasTextedByServer(invoice, texts))
      .map(invoiceEntry),
    ...confirmations.filter(({ id }) => !toldJobs.has(id)).map(confirmationEntry),
    ...textHandoffs.map(handoffEntry),
    ...queuedEmailEntries(queuedEmails, emails, log),
  ];
  const quoteIds = new Set(quotes.map(({ id }) => id));
  for (const entry of entries)
    if (entry.invoiceId && quoteIds.has(entry.invoiceId)) entry.kind = t('phase6.quoteSent');
  const timeOf = ({ at }: MessageHistoryEntry) => Date.parse(at) || 0;
  return entries.sort((a, b) => timeOf(b) - timeOf(a)).slice(0, MOST_SHOWN);
}

function textEntry(text: SmsText): MessageHistoryEntry {
  const { id, direction, status, body } = text;
  const incoming = direction === 'in';
  return {
    id: `sms:${id}`,
    at: text.sent_at ?? text.created_at,
    kind: incoming ? t('sms.historyReply') : smsKindLabel(text),
    channel: t('phase6.text'),
    status: textStatus(text),
    statusCode: status,
    body,
    heldId: !incoming && status === 'scheduled' ? id : undefined,
    incoming,
  };
}

function textStatus({ error_code, status, scheduled_for, send_after }: SmsText): string {
  if (error_code === 'cancelled') return t('sms.statusCancelled');
  if (error_code === 'expired') return t('sms.statusExpired');
  if (status !== 'scheduled') return statusLabel(status);
  if (!send_after) return t('sms.statusWaiting');
  return scheduled_for ? t('sms.statusScheduled', { time: scheduledLabel(send_after) }) : statusLabel(status);
}

function emailEntry(email: Email, now: number): MessageHistoryEntry {
  const { id, kind, status, subject, body, send_after } = email;
  const isScheduled = status === 'pending' && !!send_after && Date.parse(send_after) > now;
  return {
    id: `queue:${id}`,
    at: email.sent_at ?? email.created_at,
    kind: emailKindLabel(kind),
    channel: t('phase6.email'),
    status: isScheduled
      ? t('sms.statusScheduled', { time: scheduledLabel(send_after) })
      : statusLabel(status),
    statusCode: isScheduled ? 'scheduled' : status,
    subject,
    body,
    invoiceId: kind === 'invoice' ? email.invoice_id : null,
  };
}

const logEntry = (row: Logged): MessageHistoryEntry => ({
  id: `message:${row.id}`,
  at: row.sent_at ?? row.created_at ?? '',
  kind: emailKindLabel(row.kind),
  channel: channelLabel(row.channel),
  status: statusLabel(row.delivery_status),
  statusCode: row.delivery_status,
  invoiceId: row.kind === 'invoice' ? row.invoice_id : null,
});

/**
 * Whether the server has texted the invoice. `sent_via` is also "sms" if the user has texted it from their phone, as
 * they do if the server refuses a text immediately. The refused text is then "failed", without a `surfaced_at`.
 */
const wasTextedByServer = ({ id, last_sent_at, sent_via }: SentInvoice, texts: SmsText[]): boolean =>
  sent_via === 'sms' &&
  texts.some(
    ({ invoice_id, created_at, status, error_code, surfaced_at }) =>
      invoice_id === id &&
      areTwins(created_at, last_sent_at) &&
      (status !== 'failed' || error_code === 'cancelled' || !!surfaced_at),
  );

const HANDED_OVER = new Map<string | null, [statusCode: string, TextKey]>([
  ['sms', ['prepared', 'phase6.statusTextOpened']],
  ['share', ['shared', 'phase6.statusLinkShared']],
]);

function invoiceEntry({ id, last_sent_at, sent_via }: SentInvoice): MessageHistoryEntry {
  const [statusCode, key] = HANDED_OVER.get(sent_via) ?? ['unknown', 'phase6.statusUnknown'];
  return {
    id: `invoice:${id}`,
    at: last_sent_at ?? '',
    kind: t('phase6.invoiceSent'),
    channel: channelLabel(sent_via || 'email'),
    status: t(key),
    statusCode,
    invoiceId: id,
  };
}

function confirmationEntry({ id, confirmation_sent_at, email_status }: Confirmation): MessageHistoryEntry {
  const statusCode = email_status || 'queued';
  return {
    id: `job:${id}`,
    at: confirmation_sent_at ?? '',
    kind: t('phase6.bookingNotice'),
    channel: t('phase6.email'),
    status: statusLabel(statusCode),
    statusCode,
  };
}

const handoffEntry = ({ at, body }: DeviceMessageRecord, position: number): MessageHistoryEntry => ({
  id: `text:${position}:${at}`,
  at,
  kind: t('phase6.textPrepared'),
  channel: t('phase6.text'),
  status: t('phase6.statusTextPrepared'),
  statusCode: 'prepared',
  body,
});

/** The e-mails that this phone has queued, and that the server doesn't list. */
function queuedEmailEntries(
  marks: DeviceMessageRecord[],
  emails: Email[],
  log: Logged[],
): MessageHistoryEntry[] {
  const notices = [
    ...emails.filter(({ job_id }) => job_id).map(({ created_at }) => [created_at]),
    // A mail can wait long in the queue, so the time of queueing is compared too.
    ...log
      .filter(({ kind, channel }) => kind !== 'invoice' && channel === 'email')
      .map(({ sent_at, created_at }) => [sent_at, created_at]),
  ];
  return marks.flatMap(({ at }, position) => {
    const twin = notices.findIndex((times) => times.some((time) => areTwins(time, at)));
    if (twin >= 0) {
      notices.splice(twin, 1);
      return [];
    }
    return {
      id: `local-email:${position}:${at}`,
      at,
      kind: t('phase6.emailNotice'),
      channel: t('phase6.email'),
      status: statusLabel('queued'),
      statusCode: 'queued',
    };
  });
}

import { randomUUID } from 'node:crypto';
import { addressOf } from '../addresses.ts';
import { outsideKey } from '../keys.ts';
import type { RegionSetup } from '../region.ts';
import { sendMailEvent } from './mailEvents.ts';

export interface IncomingMail {
  from: string;
  to: string;
  subject?: string;
  text?: string;
  html?: string;
  files?: { name: string; type: string; bytes: Uint8Array; isInline?: boolean }[];
  /** What the service found out about the sender. By default, the sender is genuine. */
  findings?: string;
}

const incoming = new Map<string, IncomingMail & { key: string }>();

/** Plays a mail that somebody sends to us. To report an earlier mail once more, pass its `id`. */
export function sendToUs(
  setup: RegionSetup,
  mail: IncomingMail,
  id: string = randomUUID(),
): Promise<Response> {
  incoming.set(id, { ...mail, key: outsideKey('mail', setup.region, setup.keys) });
  const { from, to, subject = '' } = mail;
  const data = { email_id: id, from, to: [to], cc: [], bcc: [], received_for: [to], subject };
  return sendMailEvent(setup, 'receipt mails', 'inbound-receipts', { type: 'email.received', data });
}

/** Depending on the path, returns the mail, the list of its files, one file or the raw mail. */
export function serveIncomingMail(request: Request): Response {
  const [, id = '', what, file] =
    /^\/mail\/emails\/receiving\/([^/]+)(?:\/(\w+)(?:\/(\d+))?)?$/.exec(new URL(request.url).pathname) ?? [];
  const mail = incoming.get(id);
  if (!mail)
    return Response.json({ statusCode: 404, name: 'not_found', message: 'Email not found' }, { status: 404 });
  const { from, to, subject = '', text = null, html = null, files = [], key } = mail;
  const linkTo = (path: string) => ({
    download_url: `${addressOf('outside')}/mail/emails/receiving/${id}/${path}?apiKey=${key}`,
    expires_at: new Date(Date.now() + 3_600_000),
  });
  if (what === 'raw') return new Response(rawMail(mail));
  if (file) return new Response(new Uint8Array(files[Number(file)]!.bytes));
  const attachments = files.map(({ name, type, bytes, isInline }, i) => ({
    id: `file-${i}`,
    filename: name,
    size: bytes.length,
    content_type: type,
    content_disposition: isInline ? 'inline' : 'attachment',
    content_id: null,
    ...(what && linkTo(`attachments/${i}`)),
  }));
  if (what) return Response.json({ object: 'list', has_more: false, data: attachments });
  const raw = linkTo('raw');
  return Response.json({
    object: 'email',
    id,
    from,
    to: [to],
    received_for: [to],
    subject,
    text,
    html,
    raw,
    attachments,
  });
}

function rawMail({ from, to, subject = '', findings }: IncomingMail): string {
  const domain = /@([^>]+)/.exec(from)?.[1];
  const verdict = findings ?? `spf=pass; dkim=pass header.i=@${domain}; dmarc=pass header.from=${domain};`;
  return [
    'Received: from mail.example by inbound-smtp.amazonaws.com;',
    `Authentication-Results: amazonses.com; ${verdict}`,
    `From: ${from}`,
    `To: ${to}`,
    `Subject: ${subject}`,
    '',
    'The rest is read elsewhere.',
  ].join('\r\n');
}

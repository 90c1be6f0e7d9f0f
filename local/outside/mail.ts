import { z } from 'zod';
import type { RegionKeys } from '../keys.ts';
import type { Region, RegionSetup, Service } from '../region.ts';
import { serveIncomingMail } from './incomingMail.ts';
import { sendMailEvent, secretOf } from './mailEvents.ts';
import { oneClickUrlOf } from './mime.ts';
import type { OutboxMessage } from './outbox.ts';

// The mail service: takes mails, and reports what became of them in signed events.

export type MailReport = 'delivered' | 'bounced' | 'complained' | 'suppressed';

const Address = z.email({ pattern: z.regexes.html5Email });
const Addresses = z.union([Address.transform((one) => [one]), z.array(Address).min(1)]);
const Email = z.object({
  from: z.string().regex(/^([^<>\r\n]+ <[^<>\s]+@[^<>\s]+>|[^<>\s]+@[^<>\s]+)$/),
  to: Addresses,
  cc: Addresses.optional(),
  reply_to: Addresses.optional(),
  subject: z.string().regex(/^[^\r\n]+$/),
  text: z.string().min(1),
  html: z.string().optional(),
  headers: z.record(z.string().regex(/^[\w-]+$/), z.string().regex(/^[ -~]{1,900}$/)).default({}),
  tags: z
    .array(z.object({ name: z.string().regex(/^[\w-]+$/), value: z.string().regex(/^[\w-]+$/) }))
    .default([]),
});

export const mailSettings = (region: Region, keys: RegionKeys) => ({
  MAIL_FROM: 'mail@tavrel.example',
  MAIL_WEBHOOK_SECRET: secretOf('mail events', region, keys),
  RECEIPTS_WEBHOOK_SECRET: secretOf('receipt mails', region, keys),
});

const refuse = (statusCode: number, name: string, message: string) =>
  Response.json({ statusCode, name, message }, { status: statusCode });

export function mailService(setup: RegionSetup): Service {
  const byKey = new Map<string, { id: string; body: string }>();
  return async (request) => {
    if (request.method === 'GET') return serveIncomingMail(request);
    if (request.method !== 'POST' || new URL(request.url).pathname !== '/mail/emails') {
      return refuse(404, 'not_found', 'The requested endpoint does not exist.');
    }
    const { data: email, error } = Email.safeParse(await request.json().catch(() => null));
    if (error) return refuse(422, 'validation_error', z.prettifyError(error));

    const key = request.headers.get('idempotency-key');
    const body = JSON.stringify(email);
    const earlier = key ? byKey.get(key) : undefined;
    if (earlier?.body === body) return Response.json({ id: earlier.id });
    if (earlier) return refuse(409, 'invalid_idempotent_request', 'This key was used with another payload.');

    const mail = setup.outbox.send({
      kind: 'email',
      from: email.from,
      to: email.to.join(', '),
      cc: email.cc?.join(', '),
      replyTo: email.reply_to?.join(', '),
      subject: email.subject,
      body: email.text,
      html: email.html,
      unsubscribeUrl: oneClickUrlOf(email.headers),
      tags: Object.fromEntries(email.tags.map(({ name, value }) => [name, value])),
    });
    if (key) byKey.set(key, { id: mail.id, body });
    for (const address of [...email.to, ...(email.cc ?? [])]) {
      // Unlike the real service, this one doesn't repeat events that fail.
      reportMail(setup, mail, fateAt(address), address).catch(() => {});
    }
    return Response.json({ id: mail.id }, { headers: { 'ratelimit-limit': '10' } });
  };
}

/** As with the service's own test addresses: "bounced@…" and "bounced+kim@…" bounce, "complained@…" complains. */
const fateAt = (address: string) =>
  (/^(bounced|complained|suppressed)[+@]/.exec(address)?.[1] ?? 'delivered') as MailReport;

/** Sends the event about one recipient of a mail. Tests call it for a report that comes late, or twice. */
export function reportMail(
  setup: RegionSetup,
  { id: email_id, from, to, subject, tags, sentAt }: OutboxMessage,
  report: MailReport,
  recipient = to,
): Promise<Response> {
  const data = { email_id, created_at: sentAt, from, to: [recipient], subject, tags };
  return sendMailEvent(setup, 'mail events', 'resend-webhook', { type: `email.${report}`, data });
}

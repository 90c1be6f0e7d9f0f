import { randomBytes } from 'node:crypto';
import { z } from 'zod';
import { signatureOf } from '../../supabase/functions/_shared/sms/service.ts';
import type { RegionSetup, Service } from '../region.ts';
import type { NewRow } from '../rows.ts';
import type { OutboxMessage } from './outbox.ts';

// The SMS service: takes texts. Signed events report what became of them, and bring clients' replies.

/** Each country reserves such numbers for fiction. */
const SHARED_NUMBERS = { AU: '+61491570110', US: '+13035550199' };

/** The row of a business that has turned texts on. */
export const sharedSender = (user_id: string, country: 'AU' | 'US'): NewRow<'sms_senders'> => ({
  user_id,
  country,
  phone_number: SHARED_NUMBERS[country],
  step: 'approved',
});

export const smsSettings = {
  SMS_ACCOUNT: 'AC00000000000000000000000000000001',
  SMS_NUMBER_AU: SHARED_NUMBERS.AU,
  SMS_NUMBER_US: SHARED_NUMBERS.US,
  SMS_PACK_CENTS: '2000',
  SMS_A_SECOND: '10',
};

const NewMessage = z.object({
  From: z.enum(SHARED_NUMBERS),
  To: z.e164(),
  Body: z.string().min(1).max(1600),
  ValidityPeriod: z.coerce.number().int().min(1).max(36_000),
  StatusCallback: z.url(),
});

const newSid = () => `SM${randomBytes(16).toString('hex')}`;
const refuse = (status: number, code: number, message: string) =>
  Response.json({ code, message, status }, { status });

/** A number that ends in 9999 can't be reached. */
export function smsService(setup: RegionSetup): Service {
  return async (request) => {
    const path = `/sms/2010-04-01/Accounts/${smsSettings.SMS_ACCOUNT}/Messages.json`;
    const url = new URL(request.url);
    if (url.pathname !== path) return refuse(404, 20404, 'The requested resource was not found');
    if (request.method === 'GET') return listTexts(setup, url);
    const { data, error } = NewMessage.safeParse(
      Object.fromEntries(new URLSearchParams(await request.text())),
    );
    if (error) return refuse(400, 20001, z.prettifyError(error));
    const { From: from, To: to, Body: body, StatusCallback: callback } = data;

    const sid = newSid();
    const text = setup.outbox.send({ kind: 'sms', from, to, body, tags: { sid, callback } });
    reportTextStatus(setup, text, to.endsWith('9999') ? 'undelivered' : 'delivered').catch(() => {});
    return Response.json({ sid, status: 'queued', from, to, body }, { status: 201 });
  };
}

interface Listed {
  sid: string;
  from: string;
  to: string;
  body: string;
  num_media: string;
  date_created: string;
}

/** What clients have answered, the latest first */
const replies = new WeakMap<RegionSetup['outbox'], Listed[]>();

const dateText = (at: Date | string) => new Date(at).toUTCString().replace('GMT', '+0000');

/** Newest first */
function listTexts({ outbox }: RegionSetup, { pathname, searchParams: query }: URL): Response {
  const sent = outbox
    .list()
    .filter(({ kind }) => kind === 'sms')
    .map(({ from, to, body, sentAt, tags }): Listed => {
      const date_created = dateText(sentAt);
      return { sid: tags!.sid!, from: from!, to, body, num_media: '0', date_created };
    });
  const isAsked = ({ from, to, date_created }: Listed) =>
    to === query.get('To') &&
    [from, null].includes(query.get('From')) &&
    Date.parse(date_created) >= Date.parse(query.get('DateSent>') ?? '1970-01-01');
  const messages = [...sent, ...(replies.get(outbox) ?? [])]
    .filter(isAsked)
    .toSorted((a, b) => Date.parse(b.date_created) - Date.parse(a.date_created));
  // The next page goes on after the last text of this one, whatever has come since.
  const start = messages.findIndex(({ sid }) => `PA${sid}` === query.get('PageToken')) + 1;
  const end = start + Math.min(Number(query.get('PageSize') ?? 50), 1000);
  const next = new URLSearchParams(query);
  next.set('PageToken', `PA${messages[end - 1]?.sid}`);
  return Response.json({
    messages: messages.slice(start, end),
    next_page_uri: end < messages.length ? `${pathname.replace('/sms', '')}?${next}` : null,
  });
}

/** Sends the event about a text. Tests call it for a report that comes late, or twice. */
export function reportTextStatus(
  setup: RegionSetup,
  { from, to, tags }: OutboxMessage,
  status: 'sent' | 'delivered' | 'undelivered' | 'failed',
): Promise<Response> {
  const hasFailed = status === 'undelivered' || status === 'failed';
  const report = { MessageSid: tags!.sid!, MessageStatus: status, SmsStatus: status, From: from!, To: to };
  return sendEvent(setup, tags!.callback!, { ...report, ...(hasFailed && { ErrorCode: '30003' }) });
}

/**
 * Plays the client's answer to a text in the outbox. Empty `words` stand for a picture. When this returns, the backend
 * has received the event.
 */
export function replyToText(
  setup: RegionSetup,
  { from, to }: OutboxMessage,
  words: string,
  sid = newSid(),
  writtenAt = new Date(),
): Promise<Response> {
  const NumMedia = words ? '0' : '1';
  const date_created = dateText(writtenAt);
  const reply = { sid, from: to, to: from!, body: words, num_media: NumMedia, date_created };
  replies.set(setup.outbox, [reply, ...(replies.get(setup.outbox) ?? [])]);
  const incoming = { MessageSid: sid, SmsStatus: 'received', From: to, To: from!, Body: words, NumMedia };
  return sendEvent(setup, `${setup.url}/functions/v1/sms-webhook`, incoming);
}

function sendEvent(
  { settings }: RegionSetup,
  url: string,
  fields: Record<string, string>,
): Promise<Response> {
  const body = new URLSearchParams({ AccountSid: smsSettings.SMS_ACCOUNT, ...fields });
  return fetch(url, {
    method: 'POST',
    headers: { 'x-twilio-signature': signatureOf(settings.SMS_KEY!, url, body) },
    body,
  });
}

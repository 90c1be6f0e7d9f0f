import { createHmac, timingSafeEqual } from 'node:crypto';
import { z } from 'zod';
import { type Env, Refusal, textOf } from '../answer.ts';

// The SMS service's protocol. Its own library is larger than a function may be.

export const hasSmsService = (env: Env): boolean =>
  !!(env('SMS_URL') && env('SMS_ACCOUNT') && env('SMS_KEY'));

export type SmsOutcome =
  | { fate: 'sent'; sid: string }
  /** Not sent: the client has answered STOP, the service takes none of our texts at present, or anything else. */
  | { fate: 'stopped' | 'busy' | 'failed' }
  /** The service may have taken it, and then says so in an event. */
  | { fate: 'unknown' };

/** Leaves time to answer within the 30 s that the app waits. */
const SERVICE_MS = 8000;
const UNSUBSCRIBED = 21610;

const Answer = z.object({ sid: z.string().optional(), code: z.number().optional() }).catch({});

const eventsUrl = (env: Env, query: string) => `${env('SUPABASE_URL')}/functions/v1/sms-webhook${query}`;

interface HandedText {
  id: string;
  from: string;
  to: string;
  text: string;
}

/** The longest that a text may wait at the service for its turn, and the service's default: ten hours. */
const LONGEST_SECONDS = 36_000;

const ask = (env: Env, query = '', request: RequestInit = {}): Promise<Response> => {
  const account = env('SMS_ACCOUNT');
  return fetch(`${env('SMS_URL')}/2010-04-01/Accounts/${account}/Messages.json${query}`, {
    ...request,
    headers: { authorization: `Basic ${btoa(`${account}:${env('SMS_KEY')}`)}` },
    signal: AbortSignal.timeout(SERVICE_MS),
  });
};

/** Hands a text to the service, once. Its reports will name `id`. Never throws. */
export async function handToService(
  env: Env,
  { id, from, to, text, usefulUntil }: HandedText & { usefulUntil: Date },
): Promise<SmsOutcome> {
  const seconds = Math.round((usefulUntil.getTime() - Date.now()) / 1000);
  try {
    const response = await ask(env, '', {
      method: 'POST',
      body: new URLSearchParams({
        From: from,
        To: to,
        Body: text,
        ValidityPeriod: String(Math.min(seconds, LONGEST_SECONDS)),
        StatusCallback: eventsUrl(env, `?id=${id}`),
      }),
    });
    const { sid, code } = Answer.parse(await response.json().catch(() => null));
    if (response.ok && sid) return { fate: 'sent', sid };
    console.warn(`The SMS service answered ${response.status}: ${code}`);
    if (response.ok || response.status >= 500 || response.status === 408) return { fate: 'unknown' };
    // Our key is refused, or we send too fast. 403 is about this one text.
    if ([401, 429].includes(response.status)) return { fate: 'busy' };
    return { fate: code === UNSUBSCRIBED ? 'stopped' : 'failed' };
  } catch (error) {
    console.warn(`The SMS service gave no answer: ${(error as Error).name}`);
    return { fate: 'unknown' };
  }
}

const Listed = z.object({
  messages: z.array(
    z.object({
      sid: z.string(),
      from: z.string(),
      to: z.string(),
      body: z.string(),
      num_media: z.coerce.number().catch(0),
      date_created: z.coerce.date(),
    }),
  ),
  next_page_uri: z.string().nullish(),
});

/** A page of the SMS service's texts, newest first. Throws if the service refuses or doesn't answer. */
async function textsAtService(env: Env, query: string) {
  const response = await ask(env, query);
  if (!response.ok) throw new Error(`The SMS service answered ${response.status}`);
  return Listed.parse(await response.json());
}

/** By how much our clock and the service's may differ */
export const CLOCK_DIFFERENCE_MS = 60_000;

/**
 * Looks at the service for a text whose answer we never got. Returns the service's id for the text, or null if it never
 * arrived there. Throws if the service refuses or doesn't answer.
 */
export async function findAtService(
  env: Env,
  { from, to, text }: HandedText,
  handedAt: Date,
): Promise<string | null> {
  const query = new URLSearchParams({ From: from, To: to, PageSize: '50' });
  const { messages } = await textsAtService(env, `?${query}`);
  const found = messages.find(
    ({ body, date_created }) =>
      body === text && date_created.getTime() > handedAt.getTime() - CLOCK_DIFFERENCE_MS,
  );
  return found?.sid ?? null;
}

/** Signs the whole address and the form's fields, sorted by name. */
export function signatureOf(key: string, url: string, form: URLSearchParams): string {
  const sorted = new URLSearchParams(form);
  sorted.sort();
  return createHmac('sha1', key)
    .update(url + [...sorted].flat().join(''))
    .digest('base64');
}

const Incoming = z
  .object({
    MessageSid: z.string(),
    From: z.string(),
    To: z.string(),
    Body: z.string(),
    /** How many pictures the text has. */
    NumMedia: z.coerce.number().catch(0),
    SmsStatus: z.literal('received'),
  })
  .transform(({ MessageSid, From, To, Body, NumMedia }) => ({
    type: 'incoming' as const,
    sid: MessageSid,
    from: From,
    to: To,
    text: Body,
    hasPicture: NumMedia > 0,
    writtenAt: new Date(),
  }));

const Report = z
  .object({
    id: z.guid(),
    MessageSid: z.string(),
    MessageStatus: z.enum(['sent', 'delivered', 'undelivered', 'failed']),
    ErrorCode: z.string().optional(),
  })
  .transform(({ id, MessageSid, MessageStatus, ErrorCode }) => ({
    type: 'report' as const,
    id,
    sid: MessageSid,
    status: MessageStatus,
    error: ErrorCode ?? null,
  }));

export type IncomingText = Omit<z.output<typeof Incoming>, 'type'>;

/** How far back we look for missed replies. `outside_events` remembers handled ones for longer, so none comes twice. */
const LOOKED_UP_MS = 30 * 24 * 3_600_000;

/** The texts to one of our numbers, newest first, a thousand at a time. */
export async function* repliesAtService(env: Env, number: string): AsyncGenerator<IncomingText[]> {
  const firstDay = new Date(Date.now() - LOOKED_UP_MS).toISOString().slice(0, 10);
  let query = `?${new URLSearchParams({ To: number, 'DateSent>': firstDay, PageSize: '1000' })}`;
  while (query) {
    const { messages, next_page_uri } = await textsAtService(env, query);
    yield messages.map(({ sid, from, to, body: text, num_media, date_created: writtenAt }) => ({
      sid,
      from,
      to,
      text,
      hasPicture: num_media > 0,
      writtenAt,
    }));
    // `ask` adds the address, so only the query is kept.
    query = next_page_uri?.replace(/^[^?]*/, '') ?? '';
  }
}

/** Refuses what the service has not signed. Undefined for an event that is of no interest. */
export async function signedSmsEvent(request: Request, env: Env) {
  const key = env('SMS_KEY');
  if (!key) throw new Refusal('server_misconfigured');
  const form = new URLSearchParams(await textOf(request));
  // The service signed the public address. The gateway has rewritten the request's address.
  const { search, searchParams } = new URL(request.url);
  const bytesOf = (text: string) => new TextEncoder().encode(text);
  const expected = bytesOf(signatureOf(key, eventsUrl(env, search), form));
  const given = bytesOf(request.headers.get('x-twilio-signature') ?? '');
  if (given.length !== expected.length || !timingSafeEqual(given, expected))
    throw new Refusal('invalid_signature');
  return z.union([Incoming, Report]).safeParse({ ...Object.fromEntries(form), id: searchParams.get('id') })
    .data;
}

/** Tells the service that we have no text to answer with. */
export const noAnswerText = (): Response =>
  new Response('<Response/>', { headers: { 'content-type': 'text/xml' } });

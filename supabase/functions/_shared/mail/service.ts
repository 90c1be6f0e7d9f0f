import { setTimeout as sleep } from 'node:timers/promises';
import { type ErrorResponse, Resend } from 'resend';
import type { Env } from '../answer.ts';

export interface Mail {
  senderName: string;
  to: string;
  cc?: string;
  replyTo?: string;
  subject: string;
  text: string;
  html?: string;
  /** Sent as the tag `mail_id`, which the service's events repeat. */
  mailId?: string;
  unsubscribeUrl?: string;
}

/** With these headers, mail programs offer to unsubscribe by one tap, and then post to `url` themselves (RFC 8058). */
export const unsubscribeHeaders = (url: string) => ({
  'List-Unsubscribe': `<${url}>`,
  'List-Unsubscribe-Post': 'List-Unsubscribe=One-Click',
});

/**
 * "unknown": the mail may have been sent, so only repeat it under the same idempotency key. `isFinal`: don't repeat it
 * at all, as it went through the owner's own mailbox, which has no such keys. `isBusy`: no more mails are taken now.
 */
export type MailOutcome =
  | { fate: 'sent'; messageId: string }
  | { fate: 'failed'; isBusy?: boolean }
  | { fate: 'unknown'; isFinal?: boolean };

type Waiting = { fate: MailOutcome['fate']; isBusy?: boolean; isFinal?: boolean };

/** Whether our mail service gave no answer, so that it may be down. */
export const isUnanswered = ({ fate, isFinal }: Waiting): boolean => fate === 'unknown' && !isFinal;

/**
 * Whether the mail is to be tried again: our mail service gave no answer, or takes no mails at present. The latter can
 * pass within a second, as all functions together may only send a few mails a second.
 */
export const hasToWait = (outcome: Waiting): boolean => isUnanswered(outcome) || !!outcome.isBusy;

// All tries together end within the 15 s that the app waits for most functions.
const TRY_MS = 4000;
const PAUSES_MS = [0, 300, 1000];
/** Our key is refused, may not send from our address, or has sent too much. A mistyped key is answered with 400. */
const isOurTrouble = ({ statusCode, message }: ErrorResponse) =>
  [401, 403, 429].includes(statusCode ?? 0) || message === 'API key is invalid';

/** A gateway can answer in the service's place, also with 200, and the library takes that for a success. */
const NOT_THE_SERVICE: ErrorResponse = { statusCode: null, name: 'application_error', message: '' };

export const oneLine = (text: string): string => text.replace(/[\p{Cc}\s]+/gu, ' ').trim();
export const quotedName = (name: string): string => `"${oneLine(name.replace(/["<>\\]/g, ''))}"`;

// The service limits our mails per second. Its answers name the limit.
let gapMs = 0;
let freeAt = 0;

async function untilFree(): Promise<void> {
  const now = performance.now();
  const at = Math.max(now, freeAt);
  freeAt = at + gapMs;
  await sleep(at - now);
}

/**
 * Hands a mail to the mail service, which takes one mail for each key within 24 hours. Never throws. A business's mails
 * to clients go through `sendClientMail`.
 */
export async function sendMail(env: Env, mail: Mail, idempotencyKey: string): Promise<MailOutcome> {
  const [baseUrl, key, address] = [env('MAIL_URL'), env('MAIL_KEY'), env('MAIL_FROM')];
  if (!baseUrl || !key || !address) {
    console.error('No mail can be sent without MAIL_URL, MAIL_KEY and MAIL_FROM.');
    return { fate: 'failed', isBusy: true };
  }
  const { senderName, mailId, subject, unsubscribeUrl, ...rest } = mail;
  const message = {
    ...rest,
    from: `${quotedName(senderName)} <${address}>`,
    subject: oneLine(subject),
    headers: unsubscribeUrl ? unsubscribeHeaders(unsubscribeUrl) : undefined,
    tags: mailId ? [{ name: 'mail_id', value: mailId }] : undefined,
  };

  const { emails } = new Resend(key, { baseUrl });
  let mayHaveGone = false;
  let isBusy = false;
  for (const pause of PAUSES_MS) {
    await sleep(pause);
    await untilFree();
    const { data, error, headers } = await emails.send(message, {
      idempotencyKey,
      signal: AbortSignal.timeout(TRY_MS),
    });
    if (data?.id) {
      gapMs = 1000 / Number.parseInt(headers?.['ratelimit-limit'] ?? '') || gapMs;
      return { fate: 'sent', messageId: data.id };
    }
    const failure = error ?? NOT_THE_SERVICE;
    console.warn(`The mail service answered ${failure.statusCode ?? 'nothing'}: ${failure.name}`);
    mayHaveGone ||= !isTurnedDown(failure);
    isBusy = isOurTrouble(failure);
    // `freeAt` may only grow: other mails of this run have reserved the time before it.
    if (failure.name === 'rate_limit_exceeded') freeAt = Math.max(freeAt, performance.now() + 1000);
    else if (isTurnedDown(failure)) break;
  }
  return mayHaveGone ? { fate: 'unknown' } : { fate: 'failed', isBusy };
}

/** 409 means that a mail with this key is being sent, or was sent with other content. */
const isTurnedDown = ({ statusCode }: ErrorResponse) =>
  !!statusCode && statusCode < 500 && ![408, 409].includes(statusCode);

/*
 * Connects, checks and disconnects a Gmail or Microsoft mailbox through the backend function of
 * its kind. Connecting takes three steps: 'init' yields the address of a consent page, the page
 * returns to the app with a link, and 'complete' sends that link's `result` to the backend.
 * Replies are checked with schemas before use, and failures of the backend calls become outcomes,
 * false or a hidden status instead of exceptions. The functions keep no state here, but a finished
 * attempt makes `ownerMailbox` forget the status it remembers.
 */
import { z } from 'zod';
import { getClient } from '@/core/backend/state';
import { logger } from '@/core/logging/logger';
import { functionRefusalOf, replyOf } from '@/core/net';
import { forgetOwnerMailboxStatus } from '../ownerMailbox';
import { externalPage } from '@/platform/externalPage';
import { MAILBOX_RETURN_LINKS, type MailboxKind } from '../../../supabase/functions/_shared/mail/mailboxWire';

// Connects the owner's own mailbox, to send e-mails to clients. Throws only if the browser can't be opened.

const CALL_MS = 15_000;

/**
 * The kind is also the prefix of the function's name: 'gmail' calls 'gmail-sender'.
 */
type SenderFunction = `${MailboxKind}-sender`;

/**
 * Missing or mistyped text becomes null, so that one bad field doesn't make the whole reply
 * unreadable.
 */
const text = z.string().nullable().catch(null);
const isTrue = z.boolean().catch(false);

/**
 * Only `success` can make this fail, as every other field has a fallback. It is dropped from the
 * result because it is then known to be true.
 */
const StatusReply = z
  .object({
    success: z.literal(true),
    /** Whether the backend offers this kind of mailbox. */
    available: isTrue,
    connected: isTrue,
    email: text,
    /** "needs_reconnect": the provider no longer lets us send. */
    status: z.enum(['active', 'needs_reconnect']).nullable().catch(null),
    lastUsedAt: text,
  })
  .transform(({ success: _success, ...status }) => status);

export type MailboxSenderStatus = z.infer<typeof StatusReply>;

/** Also used if the status can't be read. */
export const HIDDEN_STATUS: MailboxSenderStatus = {
  available: false,
  connected: false,
  email: null,
  status: null,
  lastUsedAt: null,
};

export const parseStatus = (reply: unknown): MailboxSenderStatus =>
  StatusReply.safeParse(reply).data ?? HIDDEN_STATUS;

/**
 * A `reason` is a code, not a text to show: it comes from the return link, from the backend, or
 * from this module, such as 'network' or 'store_failed'.
 */
export type MailboxConnectOutcome =
  | { kind: 'connected'; email: string | null }
  | { kind: 'cancelled' }
  | { kind: 'error'; reason: string }
  /** Only from `parseReturnUrl`: `result` must still be sent to the backend. */
  | { kind: 'confirm'; result: string };

const failed = (reason: string): MailboxConnectOutcome => ({ kind: 'error', reason });

/** Reads the link with which the provider's pages returned to the app. */
export function parseReturnUrl(url: string): MailboxConnectOutcome {
  // Takes all that follows the first question mark. A link without one gives an empty query, and
  // so the reason 'unknown'.
  const query = new URLSearchParams(/\?(.*)/s.exec(url)?.[1]);
  // `||` rather than `??`, so that an empty `reason=` also counts as unknown.
  const [reason, result] = [query.get('reason') || 'unknown', query.get('result')];
  if (reason === 'denied') return { kind: 'cancelled' };
  if (reason !== 'confirm') return failed(reason);
  return result ? { kind: 'confirm', result } : failed('missing_code');
}

const call = (name: SenderFunction, action: string, body = {}) =>
  replyOf(getClient().functions.invoke(`${name}/${action}`, { body }), CALL_MS);

const Refused = z.object({ code: z.string() });

const codeIn = (reply: unknown, otherwise: string) => Refused.safeParse(reply).data?.code ?? otherwise;

/**
 * `email` may fall back to null: a missing address doesn't undo a confirmed connection.
 */
const Completed = z.object({ success: z.literal(true), email: text });

/** Sends a return link's `result` to the backend, which connects the mailbox. */
async function finishMailboxConnect(name: SenderFunction, url: string): Promise<MailboxConnectOutcome> {
  const returned = parseReturnUrl(url);
  // A denied or failed consent has nothing to complete, so no request is made.
  if (returned.kind !== 'confirm') return returned;
  try {
    const reply = await call(name, 'complete', { result: returned.result });
    const completed = Completed.safeParse(reply).data;
    return completed ? { kind: 'connected', email: completed.email } : failed(codeIn(reply, 'store_failed'));
  } catch (failure) {
    // A refusal keeps its code, such as 'expired'. Without a code, as when the line is cut or a
    // 502 answers with HTML, it is 'network', which `finish` takes as a sign to check the status.
    return failed(functionRefusalOf(failure)?.code || 'network');
  }
}

/**
 * Completes a connection from a link that the caller already holds; it opens no page.
 */
export const completeMicrosoftReturn = (url: string) => finishMailboxConnect('microsoft-sender', url);

const ConsentPage = z.object({ success: z.literal(true), url: z.string() });

async function connect(kind: MailboxKind): Promise<MailboxConnectOutcome> {
  // Runs before anything is awaited, ahead of the request that `askForConsent` makes.
  externalPage.prepare();
  try {
    // The `await` is needed: with a bare `return`, `finally` would close the page while consent is
    // still being asked for.
    return await askForConsent(kind);
  } finally {
    externalPage.close();
  }
}

async function askForConsent(kind: MailboxKind): Promise<MailboxConnectOutcome> {
  const returnLink = MAILBOX_RETURN_LINKS[kind];
  let reply: unknown;
  try {
    reply = await call(`${kind}-sender`, 'init');
  } catch {
    // Covers refusals as well as a lost line. No page has been opened yet, so no event is logged
    // either.
    return failed('network');
  }
  const consent = ConsentPage.safeParse(reply).data;
  if (!consent) return failed(codeIn(reply, 'unavailable'));

  // Stands outside the `try`, so a browser that can't be opened rejects through `connect`, which
  // still closes the page.
  const page = await externalPage.open(consent.url, returnLink);
  const outcome: MailboxConnectOutcome =
    page.type === 'success' ? await finish(kind, page.url ?? '') : { kind: 'cancelled' };
  // Done for every outcome once the page has returned, because even a failed one may have changed
  // the mailbox on the backend.
  forgetOwnerMailboxStatus();
  const reason = outcome.kind === 'error' ? { reason: outcome.reason } : {};
  logger.logEvent(`${kind}_sender_connect`, { outcome: outcome.kind, ...reason });
  return outcome;
}

/** If no answer comes, checks whether the mailbox is connected: the `result` can't be sent twice. */
async function finish(kind: MailboxKind, url: string): Promise<MailboxConnectOutcome> {
  const outcome = await finishMailboxConnect(`${kind}-sender`, url);
  if (outcome.kind !== 'error' || outcome.reason !== 'network') return outcome;
  const { status, email } = await loadStatus(kind);
  // 'needs_reconnect', or a status that can't be read either, doesn't prove success, so the first
  // error stands.
  return status === 'active' ? { kind: 'connected', email } : outcome;
}

/**
 * Never rejects: a failed request looks like a mailbox that isn't offered.
 */
async function loadStatus(kind: MailboxKind): Promise<MailboxSenderStatus> {
  try {
    return parseStatus(await call(`${kind}-sender`, 'status'));
  } catch {
    return HIDDEN_STATUS;
  }
}

const Done = z.object({ success: z.literal(true) });

/** Returns whether the backend confirms it. */
async function disconnect(kind: MailboxKind): Promise<boolean> {
  let reply: unknown;
  try {
    reply = await call(`${kind}-sender`, 'disconnect');
  } catch {
    return false;
  }
  // An answer without `success: true` counts as not disconnected, but is logged all the same.
  const ok = Done.safeParse(reply).success;
  forgetOwnerMailboxStatus();
  logger.logEvent(`${kind}_sender_disconnect`, { ok });
  return ok;
}

export const loadGmailSender = () => loadStatus('gmail');
export const connectGmail = () => connect('gmail');
export const disconnectGmail = () => disconnect('gmail');

export const loadMicrosoftSender = () => loadStatus('microsoft');
export const connectMicrosoft = () => connect('microsoft');
export const disconnectMicrosoft = () => disconnect('microsoft');

import { z } from 'zod';
import { bodyOf, type Env, type Handler, Refusal } from '../answer.ts';
import { serverClient, signedInCaller, type Server } from '../clients.ts';
import { fingerprintOf } from '../fingerprint.ts';
import { seal, unseal } from '../sealed.ts';
import { isFromSite, landingOf } from '../site.ts';
import { isStaff, type Membership, shownMembership } from '../staff.ts';
import { consentUrlOf, GrantRefused, isOffered, redeem, revoke } from './mailboxProvider.ts';
import {
  MAILBOX_RETURN_LINKS,
  type MailboxCompleteAnswer,
  type MailboxCompleteRequest,
  type MailboxDisconnectAnswer,
  type MailboxInitAnswer,
  type MailboxKind,
  type MailboxRefused,
  type MailboxReturnReason,
  type MailboxStatusAnswer,
} from './mailboxWire.ts';
import { type Mailbox, openedKeys, sealedKeys } from './ownMailbox.ts';

// An owner connects a mailbox in three steps: /init gives the provider's page, the provider leads the browser to
// /return, and the app hands the `result` from there to /complete. Only the browser in which the mailbox's owner agreed
// gets a `result`, and only the user who called /init can use it. So nobody can connect somebody else's mailbox.

const CONSENT_MS = 60 * 60_000;
const RESULT_MS = 10 * 60_000;

/** The provider gets this as `state`, and returns it. */
const Attempt = z.object({
  userId: z.string(),
  verifier: z.string(),
  isFromSite: z.boolean(),
  until: z.number(),
});
const Result = Attempt.extend({ code: z.string() });
const CompleteRequest = z.object({ result: z.string() }) satisfies z.ZodType<MailboxCompleteRequest>;

const refusal = (code: MailboxRefused['code']) => new Refusal(code);

interface Call {
  kind: MailboxKind;
  request: Request;
  env: Env;
  server: Server;
  membership: Membership | null;
}

export const mailboxHandler =
  (kind: MailboxKind): Handler =>
  async (request, env) => {
    const action = new URL(request.url).pathname.split('/').at(-1)!;
    if (action === 'return') return comeBack(kind, request, env);
    const server = serverClient(env);
    try {
      const membership = await shownMembership(server, await signedInCaller(request, server));
      if (!Object.hasOwn(ACTIONS, action)) throw refusal('invalid_request');
      const act = ACTIONS[action as keyof typeof ACTIONS];
      return Response.json(await act({ kind, request, env, server, membership }));
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      // With an error status, the app would take a refused /init for a dead network.
      return Response.json({ success: false, code: error.code });
    }
  };

const ACTIONS = { status, init, complete, disconnect };

async function status({ kind, env, server, membership }: Call): Promise<MailboxStatusAnswer> {
  if (!isStaff(membership)) throw refusal('not_staff');
  const read = server.from('mailbox_senders').select().match({ user_id: membership.business_id, kind });
  const mailbox: Mailbox | null = (await read.maybeSingle().throwOnError()).data;
  return {
    success: true,
    available: isOffered(env, kind),
    connected: !!mailbox,
    email: mailbox?.email ?? null,
    status: mailbox?.status ?? null,
    lastUsedAt: mailbox?.last_used_at ?? null,
  };
}

function ownerOf({ membership }: Call): string {
  if (!membership || membership.business_id !== membership.user_id) throw refusal('not_owner');
  return membership.user_id;
}

async function init(call: Call): Promise<MailboxInitAnswer> {
  const { kind, request, env } = call;
  const userId = ownerOf(call);
  if (!isOffered(env, kind)) throw refusal('unavailable');
  const verifier = crypto.randomUUID() + crypto.randomUUID();
  const attempt: z.input<typeof Attempt> = {
    userId,
    verifier,
    isFromSite: isFromSite(request, env),
    until: Date.now() + CONSENT_MS,
  };
  const state = await seal(env, `${kind} attempt`, attempt);
  return { success: true, url: consentUrlOf(env, kind, state, verifier) };
}

/** The provider's page sends the browser here, without a session. */
async function comeBack(kind: MailboxKind, request: Request, env: Env): Promise<Response> {
  const query = new URL(request.url).searchParams;
  const attempt = Attempt.safeParse(await unseal(env, `${kind} attempt`, query.get('state') ?? '')).data;
  const landing = landingOf(env, !!attempt?.isFromSite, MAILBOX_RETURN_LINKS[kind]);
  const back = (reason: MailboxReturnReason, result?: string) => {
    const location = `${landing}?${new URLSearchParams({ reason, ...(result && { result }) })}`;
    return new Response(null, { status: 303, headers: { location } });
  };

  if (!attempt || attempt.until < Date.now()) return back('expired');
  const code = query.get('code');
  if (!code) return back(whyNot(query));
  const result: z.input<typeof Result> = { ...attempt, code, until: Date.now() + RESULT_MS };
  return back('confirm', await seal(env, `${kind} result`, result));
}

/** If an organisation's admin has to agree, Microsoft often reports only "access_denied". */
function whyNot(query: URLSearchParams): MailboxReturnReason {
  const error = query.get('error');
  const isAdmins = /AADSTS(65001|9009[345])\b/.test(query.get('error_description') ?? '');
  if (isAdmins || error === 'consent_required') return 'admin_consent';
  return error === 'access_denied' ? 'denied' : 'failed';
}

async function complete(call: Call): Promise<MailboxCompleteAnswer> {
  const { kind, request, env, server } = call;
  const user_id = ownerOf(call);
  if (!isOffered(env, kind)) throw refusal('unavailable');
  const { result } = await bodyOf(request, CompleteRequest);
  const found = Result.safeParse(await unseal(env, `${kind} result`, result)).data;
  if (!found || found.userId !== user_id || found.until < Date.now()) throw refusal('expired');
  // Each code is used once: a provider can withdraw our access if the code comes a second time.
  const request_id = fingerprintOf(found.code).slice(0, 32);
  const use = { user_id, kind: 'mailbox_result', request_id, request: {} };
  const first = server.from('request_answers').upsert(use, { ignoreDuplicates: true }).select('kind');
  if (!(await first.throwOnError()).data.length) throw refusal('expired');

  const { email, keys } = await redeem(env, kind, found).catch((error: Error) => {
    if (error instanceof GrantRefused && error.message === 'invalid_grant') throw refusal('expired');
    console.error(`A ${kind} mailbox could not be connected: ${error.message}`);
    throw refusal('provider_failed');
  });
  if (!keys) throw refusal('scope_missing');
  const id = { user_id, kind };
  const mailbox = {
    ...id,
    email,
    status: 'active',
    keys: await sealedKeys(env, id, keys),
    last_used_at: null,
    created_at: new Date().toISOString(),
  };
  await server.from('mailbox_senders').upsert(mailbox, { onConflict: 'user_id,kind' }).throwOnError();
  return { success: true, email };
}

async function disconnect(call: Call): Promise<MailboxDisconnectAnswer> {
  const { kind, env, server } = call;
  const user_id = ownerOf(call);
  const remove = server.from('mailbox_senders').delete().match({ user_id, kind }).select();
  const mailbox: Mailbox | null = (await remove.maybeSingle().throwOnError()).data;
  const keys = mailbox && (await openedKeys(env, mailbox));
  // Even if this fails, we can send no more: the keys are deleted.
  if (keys) await revoke(env, kind, keys).catch(() => console.warn(`A ${kind} grant could not be revoked`));
  return { success: true };
}

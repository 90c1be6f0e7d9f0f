import { z } from 'zod';
import { bodyOf, type Env, type Handler, Refusal } from '../_shared/answer.ts';
import { serverClient } from '../_shared/clients.ts';
import { isEmailAddress } from '../_shared/emailAddress.ts';
import { SUPPORTED_LANGUAGES } from '../_shared/language.ts';
import { limit, networkOf } from '../_shared/limits.ts';
import { seal, unseal } from '../_shared/sealed.ts';
import { hashOf, sessionHashOf, sessionSecretOf } from '../_shared/siteSession.ts';
import type { OpenAnswer, SignInRequest } from './wire.ts';

const SESSION_DAYS = 30;
const PASS_MINUTES = 10;
const PASS = 'site session';

const Body = z.discriminatedUnion('action', [
  z.object({
    action: z.literal('ask'),
    email: z.string().trim().toLowerCase().max(320).refine(isEmailAddress),
    page: z.enum(['portal', 'accountant']),
    language: z.enum(SUPPORTED_LANGUAGES),
  }),
  z.object({ action: z.literal('open'), key: z.string() }),
  z.object({ action: z.literal('join'), pass: z.string() }),
  z.object({ action: z.literal('end') }),
]) satisfies z.ZodType<SignInRequest>;

const Pass = z.object({ email: z.string(), hash: z.string(), expires_at: z.string(), until: z.number() });

/** Clients and accountants have no account. They sign in with a link that they get by e-mail. */
export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const body = await bodyOf(request, Body, 4096);
  switch (body.action) {
    case 'ask': {
      const { email, page, language } = body;
      const sender = networkOf(request);
      await limit(server, { kind: 'site_link_sender', subject: sender, most: 60, minutes: 60 });
      // Keeps people from filling somebody's mailbox with links. Each network is counted by itself, or they could shut
      // the mailbox's owner out for the day.
      await limit(server, {
        kind: 'site_link_day',
        subject: `${sender} ${email}`,
        most: 15,
        minutes: 24 * 60,
      });
      // Counted for unknown addresses too, or a refusal would show that we know the address.
      await limit(server, { kind: 'site_link', subject: `${page} ${email}`, most: 5, minutes: 30 });
      await server
        .rpc('ask_site_link', { p_email: email, p_page: page, p_language: language })
        .throwOnError();
      break;
    }
    case 'open': {
      const session = sessionSecretOf(env, body.key);
      const opened = { hash: hashOf(session), expires_at: daysFromNow(SESSION_DAYS) };
      const { data: email } = await server
        .rpc('open_site_link', {
          p_hash: hashOf(body.key),
          p_session_hash: opened.hash,
          p_until: opened.expires_at,
        })
        .throwOnError();
      const answer: OpenAnswer = email
        ? { success: true, session, pass: await passFor(env, { email, ...opened }) }
        : { success: false, code: 'link_closed' };
      return Response.json(answer);
    }
    case 'join': {
      const pass = Pass.safeParse(await unseal(env, PASS, body.pass, 'SITE_KEY')).data;
      if (!pass || pass.until < Date.now()) throw new Refusal('access_denied');
      const { email, hash, expires_at } = pass;
      const session = { kind: 'session', email, hash, expires_at };
      await server
        .from('site_keys')
        .upsert(session, { onConflict: 'hash', ignoreDuplicates: true })
        .throwOnError();
      break;
    }
    case 'end':
      await server
        .from('site_keys')
        .delete()
        .match({ kind: 'session', hash: sessionHashOf(request) })
        .throwOnError();
  }
  return Response.json({ success: true });
};

const daysFromNow = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString();

/** With this pass, the other regions let the same browser in. They share nothing but a key. */
const passFor = async (env: Env, session: Omit<z.output<typeof Pass>, 'until'>) =>
  env('SITE_KEY')
    ? seal(env, PASS, { ...session, until: Date.now() + PASS_MINUTES * 60_000 }, 'SITE_KEY')
    : null;

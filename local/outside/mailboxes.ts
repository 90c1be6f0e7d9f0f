import { createHash, randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import { html } from 'hono/html';
import type { MailboxKind } from '../../supabase/functions/_shared/mail/mailboxWire.ts';
import { addressOf } from '../addresses.ts';
import { outsideKey, type RegionKeys } from '../keys.ts';
import type { Region, RegionSetup } from '../region.ts';
import { page } from './cards/page.ts';
import { leavesOf, oneClickUrlOf, readMime } from './mime.ts';

// The part of Google and Microsoft that sends mails from owners' mailboxes.

const PATHS = {
  gmail: {
    consent: '/o/oauth2/v2/auth',
    token: '/token',
    revoke: '/revoke',
    send: '/gmail/v1/users/me/messages/send',
  },
  microsoft: {
    consent: '/common/oauth2/v2.0/authorize',
    token: '/common/oauth2/v2.0/token',
    revoke: null,
    send: '/v1.0/me/sendMail',
  },
};
const KINDS = Object.keys(PATHS) as MailboxKind[];
const TOKEN_S = 3600;

const baseOf = (region: Region, kind: MailboxKind) => `${addressOf('outside')}/mailboxes/${region}/${kind}`;

export const mailboxSettings = (region: Region, keys: RegionKeys): Record<string, string> => ({
  MAILBOX_KEY: outsideKey('mailboxes', region, keys),
  GMAIL_LOGIN_URL: baseOf(region, 'gmail'),
  GMAIL_TOKEN_URL: baseOf(region, 'gmail'),
  GMAIL_URL: baseOf(region, 'gmail'),
  GMAIL_CLIENT_ID: `gmail-${region}`,
  GMAIL_CLIENT_SECRET: outsideKey('gmail', region, keys),
  MICROSOFT_LOGIN_URL: baseOf(region, 'microsoft'),
  MICROSOFT_URL: baseOf(region, 'microsoft'),
  MICROSOFT_CLIENT_ID: `microsoft-${region}`,
  MICROSOFT_CLIENT_SECRET: outsideKey('microsoft', region, keys),
});

export function mailboxService(setup: RegionSetup): Hono {
  const app = new Hono();
  for (const kind of KINDS) app.route(`/${kind}`, provider(setup, kind));
  return app;
}

/** Tokens contain their user, so they still work after a restart. */
interface Token {
  use: 'access' | 'refresh';
  email: string;
  until?: number;
}
const tokenOf = (token: Token) =>
  Buffer.from(JSON.stringify({ ...token, id: randomUUID() })).toString('base64url');

const consentForm = (kind: MailboxKind) =>
  html`<form method="post">
    <label>Mailbox <input name="email" type="email" required value="owner@${kind}.example" /></label>
    <button name="choice" value="allow">Allow</button>
    <button name="choice" value="partly">Allow, but not to send</button>
    <button name="choice" value="deny">Deny</button>
    ${kind === 'microsoft' && html`<button name="choice" value="admin">Learn that an admin must agree</button>`}
  </form>`;

const REFUSALS: Record<string, Record<string, string>> = {
  deny: { error: 'access_denied' },
  admin: { error: 'access_denied', error_description: 'AADSTS90094: An admin must grant permission.' },
};

function provider({ settings, outbox, url }: RegionSetup, kind: MailboxKind): Hono {
  const name = kind.toUpperCase();
  const paths = PATHS[kind];
  const redirectUri = `${url}/functions/v1/${kind}-sender/return`;
  const grants = new Map<string, { email: string; scope: string; challenge?: string }>();
  /** Mailboxes from which we may not send any more. */
  const stopped = new Set<string>();
  const app = new Hono();

  /** The token's user, unless the token has expired or was revoked. */
  function holderOf(token: string | undefined, use: Token['use']): string | undefined {
    try {
      const found: Token = JSON.parse(Buffer.from(token ?? '', 'base64url').toString());
      const isGood = found.use === use && !(found.until! < Date.now()) && !stopped.has(found.email);
      return isGood ? found.email : undefined;
    } catch {
      return undefined;
    }
  }

  app.get(paths.consent, (c) =>
    c.html(page('Send e-mails for you?', consentForm(kind), `A stand-in for the sign-in of ${kind}.`)),
  );
  app.post(paths.consent, async (c) => {
    const { client_id, redirect_uri, response_type, state = '', scope = '', ...query } = c.req.query();
    if (
      client_id !== settings[`${name}_CLIENT_ID`] ||
      redirect_uri !== redirectUri ||
      response_type !== 'code'
    )
      return c.json({ error: 'invalid_request' }, 400);
    const { email, choice } = await c.req.parseBody<{ email: string; choice: string }>();
    const refusal = REFUSALS[choice];
    if (refusal) return c.redirect(`${redirect_uri}?${new URLSearchParams({ ...refusal, state })}`, 303);
    const code = randomUUID();
    const granted = scope.split(' ').filter((one) => choice !== 'partly' || !/mail\.send$/i.test(one));
    grants.set(code, { email, scope: granted.join(' '), challenge: query.code_challenge });
    stopped.delete(email);
    return c.redirect(`${redirect_uri}?${new URLSearchParams({ code, state })}`, 303);
  });

  app.post(paths.token, async (c) => {
    const form = await c.req.parseBody<Record<string, string>>();
    if (
      form.client_id !== settings[`${name}_CLIENT_ID`] ||
      form.client_secret !== settings[`${name}_CLIENT_SECRET`]
    )
      return c.json({ error: 'invalid_client' }, 401);
    const grant = form.grant_type === 'refresh_token' ? refreshing(form) : redeeming(form);
    if (!grant) return c.json({ error: 'invalid_grant' }, 400);
    const { email, scope } = grant;
    const claims = Buffer.from(JSON.stringify({ email })).toString('base64url');
    return c.json({
      token_type: 'Bearer',
      expires_in: TOKEN_S,
      scope,
      access_token: tokenOf({ use: 'access', email, until: Date.now() + TOKEN_S * 1000 }),
      // Google gives a refresh token once, Microsoft a new one each time.
      refresh_token:
        kind === 'gmail' && form.grant_type === 'refresh_token'
          ? undefined
          : tokenOf({ use: 'refresh', email }),
      id_token: `e30.${claims}.unsigned`,
    });
  });
  function redeeming({ code = '', code_verifier = '', redirect_uri }: Record<string, string>) {
    const grant = grants.get(code);
    grants.delete(code);
    const challenge = createHash('sha256').update(code_verifier).digest('base64url');
    return redirect_uri === redirectUri && grant?.challenge === challenge ? grant : undefined;
  }
  function refreshing({ refresh_token }: Record<string, string>) {
    const email = holderOf(refresh_token, 'refresh');
    return email && { email, scope: '' };
  }

  if (paths.revoke)
    app.post(paths.revoke, async (c) => {
      const email = holderOf((await c.req.parseBody<{ token: string }>()).token, 'refresh');
      if (!email) return c.json({ error: 'invalid_token' }, 400);
      stopped.add(email);
      return c.json({});
    });
  /** As when the owner takes our access away in the account's settings. */
  app.post('/stop', async (c) => {
    stopped.add((await c.req.parseBody<{ email: string }>()).email);
    return c.redirect('/outbox', 303);
  });

  app.post(paths.send, async (c) => {
    const email = holderOf(c.req.header('authorization')?.replace('Bearer ', ''), 'access');
    if (!email) return c.json({ error: { code: 401, message: 'Invalid credentials' } }, 401);
    const mail = readMime(await mimeIn(c));
    const { from = '', to = '', cc, 'reply-to': replyTo, subject } = mail.headers;
    if (!from.endsWith(`<${email}>`))
      return c.json({ error: { code: 403, message: 'Not your address' } }, 403);
    const contents = leavesOf(mail);
    const textOf = (type: string) =>
      contents.find(({ headers }) => headers['content-type']?.startsWith(type))?.content.toString();
    const { id } = outbox.send({
      kind: 'email',
      mailbox: { kind, email },
      from,
      to,
      cc,
      replyTo,
      subject,
      body: textOf('text/plain') ?? '',
      html: textOf('text/html'),
      unsubscribeUrl: oneClickUrlOf(mail.headers),
      files: contents.flatMap(
        ({ headers }) => /filename="(.+)"/.exec(headers['content-disposition'] ?? '')?.[1] ?? [],
      ),
    });
    return kind === 'gmail' ? c.json({ id, threadId: id, labelIds: ['SENT'] }) : c.body(null, 202);
  });
  async function mimeIn(c: Context): Promise<string> {
    if (kind === 'microsoft') return Buffer.from(await c.req.text(), 'base64').toString();
    return Buffer.from((await c.req.json<{ raw: string }>()).raw, 'base64url').toString();
  }

  return app;
}

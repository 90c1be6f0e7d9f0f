import { Hono } from 'hono';
import { html } from 'hono/html';
import { z } from 'zod';
import { inTransaction } from '../db.ts';
import type { RegionSetup } from '../region.ts';
import { checked, email } from './body.ts';
import { flowFields, flowOf } from './flow.ts';
import { landingPage, landSignedIn } from './landing.ts';
import { addIdentity, findUser, insertUser } from './users.ts';

const PROVIDERS = { google: 'Google', apple: 'Apple' };
const provider = z.enum(['google', 'apple'], 'Unsupported provider: provider is not enabled');
const authorizeQuery = z.object({ provider, redirect_to: z.string().default(''), ...flowFields });
const callbackQuery = authorizeQuery.extend({ email });

/** Sign-in with Google or Apple. A page of ours stands in for theirs. */
export function providerRoutes(setup: RegionSetup): Hono {
  const routes = new Hono();

  routes.get('/authorize', (c) => {
    const query = checked(authorizeQuery, c.req.query());
    flowOf(query);
    return c.html(providerPage(PROVIDERS[query.provider], query));
  });

  routes.get('/callback', async (c) => {
    const query = checked(callbackQuery, c.req.query());
    const userId = await userOf(query.provider, query.email);
    const page = landingPage(setup, query.redirect_to);
    const landed = await landSignedIn(setup, page, {
      userId,
      method: 'oauth',
      flow: flowOf(query),
      // Google gives a token only to apps that ask for it.
      providerRefreshToken: query.provider === 'apple' ? setup.apple.signIn(query.email) : undefined,
    });
    return c.redirect(landed.href, 303);
  });

  /** The provider has verified this person's address. So an account that has the address is theirs. */
  function userOf(provider: string, email: string): Promise<string> {
    return inTransaction(setup.db, async (tx) => {
      const { rows } = await tx.query<{ user_id: string }>(
        'select user_id from auth.identities where provider = $1 and provider_id = $2',
        [provider, email],
      );
      if (rows[0]) return rows[0].user_id;
      const created = await insertUser(tx, { email, confirmed: true, provider });
      if (created) return created.id;
      const user = await findUser(tx, 'email', email);
      if (!user) throw new Error(`The user of ${email} went away`);
      if (!user.email_confirmed_at) {
        // Anyone may have signed up with this address: their password must not open the account.
        await tx.query('delete from auth.identities where user_id = $1', [user.id]);
        await tx.query(
          `update auth.users set encrypted_password = null, raw_user_meta_data = '{}', email_confirmed_at = now()
           where id = $1`,
          [user.id],
        );
      }
      await addIdentity(tx, user.id, provider, email);
      return user.id;
    });
  }

  return routes;
}

const providerPage = (name: string, fields: Record<string, string | null | undefined>) =>
  html`<!doctype html>
    <html lang="en">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width" />
        <title>Sign in with ${name}</title>
        <style>
          body {
            font: 18px system-ui;
            max-width: 20em;
            margin: 3em auto;
            padding: 0 1em;
          }
          input,
          button {
            font: inherit;
            box-sizing: border-box;
            width: 100%;
            margin: 0.5em 0;
            padding: 0.6em;
          }
        </style>
      </head>
      <body>
        <h1>Sign in with ${name}</h1>
        <p>This page stands in for ${name} on this machine.</p>
        <form action="callback">
          ${Object.entries(fields).map(
            ([key, value]) => value && html`<input type="hidden" name="${key}" value="${value}" />`,
          )}
          <label>Continue as <input type="email" name="email" required autofocus /></label>
          <button>Continue</button>
        </form>
      </body>
    </html>`;

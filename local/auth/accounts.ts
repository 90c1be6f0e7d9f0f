import { randomUUID } from 'node:crypto';
import type { User } from '@supabase/supabase-js';
import { Hono } from 'hono';
import { z } from 'zod';
import { inTransaction } from '../db.ts';
import type { RegionSetup } from '../region.ts';
import { checked, email, metadata, readBody } from './body.ts';
import { requireUser } from './caller.ts';
import { AuthError } from './errors.ts';
import { exchangeCode, flowFields, flowOf } from './flow.ts';
import type { Limits } from './limits.ts';
import { mailToken } from './mails.ts';
import { hashPassword, isPassword } from './passwords.ts';
import { endSessions, refreshSession, startSession } from './sessions.ts';
import { confirmsEmail } from './settings.ts';
import { findUser, insertUser, toUser, type Metadata } from './users.ts';

const signUpBody = z.object({
  email,
  password: z.string('Signup requires a valid password'),
  data: metadata.nullish(),
  ...flowFields,
});

const grantType = z.enum(['password', 'refresh_token', 'pkce'], 'unsupported_grant_type');
const passwordBody = z.object({ email: z.string().toLowerCase(), password: z.string() });
const refreshBody = z.object({ refresh_token: z.string() });
const codeBody = z.object({ auth_code: z.string(), code_verifier: z.string() });

const signOutScope = z.enum(['global', 'local', 'others'], 'Unsupported logout scope').default('global');

/** Typing mistakes for "gmail.com". The hosted service refuses such addresses, as these domains take no mail. */
const MISTYPED = /@(gamil|gamai)\.com$/;

export function accountRoutes(setup: RegionSetup, limits: Limits): Hono {
  const routes = new Hono();

  routes.post('/signup', async (c) => {
    limits.request('signup');
    const body = await readBody(c, signUpBody);
    const flow = flowOf(body);
    const mustConfirm = confirmsEmail(setup);
    const passwordHash = await hashPassword(setup, body.password);
    const newUser = { email: body.email, passwordHash, confirmed: !mustConfirm, metadata: body.data ?? {} };
    if (mustConfirm) {
      const known = await findUser(setup.db, 'email', body.email);
      if (known?.email_confirmed_at) return c.json(madeUpUser(newUser));
      if (MISTYPED.test(body.email)) {
        throw new AuthError(400, 'email_address_invalid', `Email address "${body.email}" is invalid`);
      }
      limits.mail(body.email, 'signup');
    }
    const created = await inTransaction(setup.db, (tx) => insertUser(tx, newUser));
    if (!mustConfirm) {
      if (!created) throw new AuthError(422, 'user_already_exists', 'User already registered');
      return c.json(await startSession(setup, created.id));
    }

    const user = created ?? (await findUser(setup.db, 'email', body.email));
    if (!user) return c.json(madeUpUser(newUser)); // deleted meanwhile
    const redirectTo = c.req.query('redirect_to');
    await mailToken(setup, { userId: user.id, type: 'signup', to: user.email, redirectTo, flow });
    // A stranger may repeat somebody's sign-up. So this neither changes the stored data nor returns the stored
    // metadata.
    const confirmation_sent_at = new Date().toISOString();
    return c.json({ ...toUser(user), user_metadata: newUser.metadata, confirmation_sent_at });
  });

  routes.post('/token', async (c) => {
    const grant = checked(grantType, c.req.query('grant_type'));
    limits.request(grant);
    switch (grant) {
      case 'password': {
        const { email, password } = await readBody(c, passwordBody);
        const user = await findUser(setup.db, 'email', email);
        const isRight = await isPassword(setup, password, user?.encrypted_password);
        if (!user || !isRight) throw new AuthError(400, 'invalid_credentials', 'Invalid login credentials');
        if (!user.email_confirmed_at) {
          throw new AuthError(400, 'email_not_confirmed', 'Email not confirmed');
        }
        return c.json(await startSession(setup, user.id));
      }
      case 'refresh_token': {
        const body = await readBody(c, refreshBody);
        return c.json(await refreshSession(setup, body.refresh_token));
      }
      case 'pkce': {
        const body = await readBody(c, codeBody);
        return c.json(await exchangeCode(setup, body.auth_code, body.code_verifier));
      }
    }
  });

  routes.post('/logout', async (c) => {
    const scope = checked(signOutScope, c.req.query('scope'));
    const { user, sessionId } = await requireUser(setup, c);
    await endSessions(setup.db, user.id, scope, sessionId);
    return c.body(null, 204);
  });

  return routes;
}

/**
 * The user that a sign-up returns if the address already has a confirmed account. It shows nothing of that account, but
 * the app recognises the case by the empty `identities`.
 */
function madeUpUser({ email, metadata }: { email: string; metadata: Metadata }): User {
  const now = new Date().toISOString();
  return {
    id: randomUUID(),
    aud: 'authenticated',
    role: 'authenticated',
    email,
    app_metadata: { provider: 'email', providers: ['email'] },
    user_metadata: metadata,
    identities: [],
    created_at: now,
    updated_at: now,
    is_anonymous: false,
  };
}

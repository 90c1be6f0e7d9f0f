import { Hono } from 'hono';
import type { PoolClient } from 'pg';
import { z } from 'zod';
import { inTransaction } from '../db.ts';
import type { RegionSetup } from '../region.ts';
import { email, metadata, readBody } from './body.ts';
import { AuthError } from './errors.ts';
import { flowFields, flowOf } from './flow.ts';
import { landingPage, landSignedIn } from './landing.ts';
import type { Limits } from './limits.ts';
import { mailEmailChange, mailToken, redeemToken, type MailType, type RedeemedToken } from './mails.ts';
import { startSession } from './sessions.ts';
import { changeUser, findUser, insertUser } from './users.ts';

const recoverBody = z.object({ email, ...flowFields });
const resendBody = z.object({ email, type: z.enum(['signup', 'email_change']), ...flowFields });
const otpBody = z.object({
  email,
  data: metadata.nullish(),
  create_user: z.boolean().default(true),
  ...flowFields,
});

const MAILED_AS = {
  signup: ['signup'],
  magiclink: ['magiclink'],
  email: ['signup', 'magiclink'],
  recovery: ['recovery'],
  email_change: ['email_change'],
} satisfies Record<string, MailType[]>;
const type = z.enum(Object.keys(MAILED_AS) as (keyof typeof MAILED_AS)[]);
const verifyBody = z.union([
  z.object({ type, token_hash: z.string() }),
  z.object({ type, email, token: z.string() }),
]);
const verifyQuery = z.object({ type, token: z.string() });

const HALF_CONFIRMED = 'Confirmation link accepted. Please proceed to confirm link sent to the other email';

export function linkRoutes(setup: RegionSetup, limits: Limits): Hono {
  const routes = new Hono();

  routes.post('/recover', async (c) => {
    const body = await readBody(c, recoverBody);
    const options = { redirectTo: c.req.query('redirect_to'), flow: flowOf(body) };
    const user = await findUser(setup.db, 'email', body.email);
    if (user) {
      limits.mail(user.email, 'recovery');
      await mailToken(setup, { ...options, userId: user.id, type: 'recovery', to: user.email });
    }
    return c.json({});
  });

  routes.post('/resend', async (c) => {
    const body = await readBody(c, resendBody);
    const options = { redirectTo: c.req.query('redirect_to'), flow: flowOf(body) };
    const user = await findUser(setup.db, 'email', body.email);
    const isWaiting = body.type === 'signup' ? !user?.email_confirmed_at : user?.email_change;
    if (!user || !isWaiting) return c.json({});
    limits.mail(user.email, body.type);
    if (body.type === 'email_change') await mailEmailChange(setup, user, options);
    else await mailToken(setup, { ...options, userId: user.id, type: 'signup', to: user.email });
    return c.json({});
  });

  routes.post('/otp', async (c) => {
    limits.request('otp');
    const body = await readBody(c, otpBody);
    const options = { redirectTo: c.req.query('redirect_to'), flow: flowOf(body) };
    if (body.create_user) {
      const newUser = { email: body.email, confirmed: false, metadata: body.data ?? {} };
      await inTransaction(setup.db, (tx) => insertUser(tx, newUser));
    }
    const user = await findUser(setup.db, 'email', body.email);
    if (!user) throw new AuthError(422, 'otp_disabled', 'Signups not allowed for otp');
    const type = user.email_confirmed_at ? 'magiclink' : 'signup';
    limits.mail(user.email, type);
    await mailToken(setup, { ...options, userId: user.id, type, to: user.email });
    return c.json({});
  });

  /** The app hands over the token of a mailed link. The code in that mail works too. */
  routes.post('/verify', async (c) => {
    limits.request('verify');
    const body = await readBody(c, verifyBody);
    const secret =
      'token_hash' in body ? { token: body.token_hash } : { email: body.email, code: body.token };
    const token = await redeem(MAILED_AS[body.type], secret);
    if (!token) throw new AuthError(403, 'otp_expired', 'Token has expired or is invalid');
    if (!token.isConfirmed) return c.json({ code: '200', msg: HALF_CONFIRMED });
    return c.json(await startSession(setup, token.user_id, token.type));
  });

  /** The service's own link, which our mails avoid. */
  routes.get('/verify', async (c) => {
    limits.request('verify');
    const page = landingPage(setup, c.req.query('redirect_to'));
    const query = verifyQuery.safeParse(c.req.query());
    const token = query.data && (await redeem(MAILED_AS[query.data.type], { token: query.data.token }));
    if (!token) {
      const failure = {
        error: 'access_denied',
        error_code: 'otp_expired',
        error_description: 'Email link is invalid or has expired',
      };
      // Apps read the query or the fragment, depending on how they sign in.
      for (const [name, value] of Object.entries(failure)) page.searchParams.set(name, value);
      page.hash = new URLSearchParams(failure).toString();
      return c.redirect(page.href, 303);
    }
    if (!token.isConfirmed) {
      page.hash = new URLSearchParams({ message: HALF_CONFIRMED }).toString();
      return c.redirect(page.href, 303);
    }
    const flow = flowOf(token);
    const landed = await landSignedIn(setup, page, { userId: token.user_id, method: token.type, flow });
    return c.redirect(landed.href, 303);
  });

  function redeem(types: MailType[], secret: Parameters<typeof redeemToken>[3]) {
    return inTransaction(setup.db, async (tx) => {
      const token = await redeemToken(setup, tx, types, secret);
      return token && { ...token, isConfirmed: await confirmAddress(tx, token) };
    });
  }

  return routes;
}

/** A new e-mail address needs the consent of the old and the new one. Returns false while one is missing. */
async function confirmAddress(tx: PoolClient, { user_id: id, type }: RedeemedToken): Promise<boolean> {
  if (type !== 'email_change') {
    await changeUser(tx, id, { confirmed: true });
    return true;
  }
  // If both links are opened at once, the lock lets the second one see that the first was used.
  const { rows } = await tx.query<{ email_change: string }>(
    'select email_change from auth.users where id = $1 for update',
    [id],
  );
  const others = await tx.query(
    `select from auth.one_time_tokens where user_id = $1 and type = 'email_change'`,
    [id],
  );
  if (others.rowCount) return false;
  await changeUser(tx, id, { email: rows[0]?.email_change, confirmed: true });
  return true;
}

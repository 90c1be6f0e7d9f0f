/*
 * Shows the pages on which an owner sets up or links an account, and answers the token calls that
 * follow a linking. A setup link leads to `accounts.endOnboarding`, which changes the account
 * before the owner is sent back. A linking instead returns a code through the browser, and the
 * backend then exchanges it at `/oauth/token` with its key.
 */
import { Hono } from 'hono';
import { html } from 'hono/html';
import { RETURN_PATH } from '../../../supabase/functions/_shared/cards/accountWire.ts';
import type { RegionSetup } from '../../region.ts';
import { page } from './page.ts';

const SETUP_FORM = html`<form method="post">
  <button name="choice" value="finish">Finish</button>
  <button name="choice" value="refuse">Finish, and be refused</button>
  <button name="choice" value="cancel">Cancel</button>
</form>`;

/**
 * The form has no action, so it posts to the page's own address. That keeps the query with
 * `client_id`, `redirect_uri` and `state`, which the POST route reads.
 */
const LINKING_FORM = html`<form method="post">
  <button name="choice" value="finish">Connect</button>
  <button name="choice" value="abroad">Connect an account in Germany</button>
  <button name="choice" value="cancel">Cancel</button>
</form>`;

/** The processor's host for connected accounts: the pages on which an owner opens one, or links one. */
export function accountPages({ url, settings, cards: { accounts, ledger } }: RegionSetup): Hono {
  const app = new Hono();

  app.get('/setup/:id', (c) => {
    const link = ledger.get('account_link', c.req.param('id'));
    // Looking at the page doesn't use up the link, so it can be reloaded until a choice is sent.
    return link.is_used ? c.redirect(link.refresh_url, 303) : c.html(page('Set up payments', SETUP_FORM));
  });
  app.post('/setup/:id', async (c) => {
    const link = ledger.get('account_link', c.req.param('id'));
    if (link.is_used) return c.redirect(link.refresh_url, 303);
    // Marked before the first await, so a second submission of the form finds the link used and
    // goes to `refresh_url`. A cancelled visit uses it up too.
    ledger.put({ ...link, is_used: true });
    const { choice } = await c.req.parseBody();
    if (choice !== 'cancel')
      await accounts.endOnboarding(link.account, choice === 'refuse' ? 'refused' : 'finished');
    // The owner returns to the same page, whatever they chose.
    return c.redirect(link.return_url, 303);
  });

  app.get('/oauth/authorize', (c) => c.html(page('Link your account', LINKING_FORM)));
  app.post('/oauth/authorize', async (c) => {
    const { client_id, redirect_uri, state = '' } = c.req.query();
    // Both must match exactly before anything is sent back, so a code goes to this region's return
    // address alone. A mismatch is answered on the spot, without a redirect.
    if (client_id !== settings.CARDS_CLIENT_ID || redirect_uri !== url + RETURN_PATH)
      return c.json({ error: 'invalid_redirect_uri' }, 400);
    const { choice } = await c.req.parseBody();
    const back = new URLSearchParams({ state });
    if (choice === 'cancel') back.set('error', 'access_denied');
    else back.set('code', accounts.grant(choice === 'abroad' ? 'DE' : accounts.homeCountry));
    return c.redirect(`${redirect_uri}?${back}`, 303);
  });
  // Has to be registered before the two routes below, because Hono runs matching handlers in that
  // order.
  app.use('/oauth/:action{token|deauthorize}', async (c, next) => {
    if (c.req.header('authorization') === `Bearer ${settings.CARDS_KEY}`) return next();
    return c.json({ error: 'invalid_client' }, 401);
  });
  app.post('/oauth/token', async (c) => {
    // A code that is unknown or already redeemed gives undefined, and so a 400.
    const stripe_user_id = accounts.redeem((await c.req.parseBody<{ code: string }>()).code);
    return stripe_user_id
      ? c.json({ stripe_user_id, scope: 'read_write' })
      : c.json({ error: 'invalid_grant' }, 400);
  });
  app.post('/oauth/deauthorize', async (c) => {
    const { client_id, stripe_user_id } = await c.req.parseBody<Record<string, string>>();
    // Accounts made by `accounts.grant` have this type. One opened through the API is refused with
    // 401, and one already disconnected makes `get` throw.
    const isLinked = accounts.get(stripe_user_id!).controller.type === 'account';
    if (client_id !== settings.CARDS_CLIENT_ID || !isLinked) return c.json({ error: 'invalid_client' }, 401);
    await accounts.disconnect(stripe_user_id!);
    return c.json({ stripe_user_id });
  });
  return app;
}

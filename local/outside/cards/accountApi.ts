/*
 * Checks forms about connected accounts, hands them to `accounts` and wraps the results in the
 * API's format. Account links are the one kind of record it writes to the ledger itself. The
 * routes under `/accounts` name their account in the path, whereas the balance and the making and
 * listing of payouts act for the account in a request header.
 */
import { type Context, Hono } from 'hono';
import { z } from 'zod';
import { addressOf } from '../../addresses.ts';
import type { Region } from '../../region.ts';
import { debitCardOf } from './accounts.ts';
import { cents, formOf, listAnswer } from './forms.ts';
import { newId } from './ledger.ts';
import type { CardProcessor } from './processor.ts';

/**
 * Form values arrive as text, so this is the word "true" and not a boolean.
 */
const Request = z.object({ requested: z.literal('true') });
const NewAccount = z.object({ country: z.string().length(2), capabilities: z.record(z.string(), Request) });
const NewLink = z.object({ account: z.string(), return_url: z.url(), refresh_url: z.url() });
const NewPayout = z.object({
  amount: cents.positive(),
  currency: z.string().length(3),
  destination: z.string(),
  method: z.literal('instant'),
  metadata: z.record(z.string(), z.string()).optional(),
});

/** The part of the processor's REST API that is about connected accounts. */
export function accountApi(region: Region, { accounts, ledger }: CardProcessor): Hono {
  const app = new Hono();
  // Without the header the platform's own id is used. `accounts.get` accepts it even if the ledger
  // has no such record, and refuses an account that has been disconnected.
  const actingAs = (c: Context) => accounts.get(c.req.header('stripe-account') ?? 'acct_platform');

  app.post('/accounts', async (c) => {
    const { country, capabilities } = await formOf(c, NewAccount);
    // The names are enough here, as the schema has already refused a capability that isn't
    // requested.
    return c.json(accounts.open(country, Object.keys(capabilities)));
  });
  app.post('/accounts/:id/capabilities/:name', async (c) => {
    await formOf(c, Request);
    return c.json(await accounts.requestCapability(c.req.param('id'), c.req.param('name')));
  });
  app.get('/accounts/:id', (c) => {
    const account = accounts.get(c.req.param('id'));
    return c.json({
      ...account,
      external_accounts: listAnswer(account.details_submitted ? [debitCardOf(account)] : []),
    });
  });
  app.post('/account_links', async (c) => {
    const id = newId('link');
    const url = `${addressOf('outside')}/card-pages/${region}/connect/setup/${id}`;
    // The schema drops fields it doesn't name, so the form spread at the end can't replace the id
    // or the url.
    return c.json(ledger.put({ object: 'account_link', id, url, ...(await formOf(c, NewLink)) }));
  });
  app.post('/account_sessions', async (c) => {
    const { id } = accounts.get((await formOf(c, z.object({ account: z.string() }))).account);
    return c.json({ object: 'account_session', account: id, client_secret: newId('accs_secret') });
  });

  app.get('/balance', (c) => {
    const account = actingAs(c);
    // The whole balance counts as pending and as ready for an instant payout, with 0 in
    // `available`. A balance of 5000 thus shows 5000 twice, and again as the net amount for the
    // debit card.
    const funds = { amount: accounts.balance(account.id), currency: account.default_currency };
    const net_available = [{ amount: funds.amount, destination: debitCardOf(account).id }];
    return c.json({
      object: 'balance',
      available: [{ ...funds, amount: 0 }],
      pending: [funds],
      instant_available: [{ ...funds, net_available }],
    });
  });
  app.post('/payouts', async (c) => c.json(accounts.payOut(actingAs(c).id, await formOf(c, NewPayout))));
  app.get('/payouts', (c) => c.json(listAnswer(accounts.payouts(actingAs(c).id))));
  app.get('/payouts/:id', (c) => c.json(ledger.get('payout', c.req.param('id'))));
  return app;
}

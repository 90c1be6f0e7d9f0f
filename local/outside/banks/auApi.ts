import { Hono } from 'hono';
import { z } from 'zod';
import { addressOf } from '../../addresses.ts';
import { outsideKey } from '../../keys.ts';
import type { RegionSetup } from '../../region.ts';
import { type BankAccount, newId } from '../cards/ledger.ts';
import { TEST_INSTITUTION } from './banks.ts';

const NewSession = z.object({ end_user_id: z.string(), redirect_uri: z.string(), cancel_uri: z.string() });
const NewHolder = z.object({ name: z.string(), email: z.email().optional() });
const MOST_ON_A_PAGE = 1000;

const amountOf = (cents: number) => (cents / 100).toFixed(2);

/** The provider of Australian bank data, as far as our functions call it. */
export function auBankApi({ region, keys, banks }: RegionSetup): Hono {
  const app = new Hono();
  const secret = outsideKey('banks', region, keys);
  const token = outsideKey('banks-token', region, keys);

  app.post('/v1/token', async (c) => {
    const { client_id, client_secret } = await c.req.json<Record<string, string>>();
    if (client_id !== `banks-${region}` || client_secret !== secret)
      return c.json({ name: 'Unauthorized' }, 401);
    return c.json({ token, expires_in: 900 });
  });
  app.use('/v1/*', async (c, next) =>
    c.req.header('authorization') === `Bearer ${token}` ? next() : c.json({ name: 'Unauthorized' }, 401),
  );

  app.post('/v1/end-users', async (c) => {
    NewHolder.parse(await c.req.json());
    return c.json({ end_user_id: newId('eu') });
  });
  app.post('/v1/auth/session', async (c) => {
    const { end_user_id, redirect_uri, cancel_uri } = NewSession.parse(await c.req.json());
    const { id } = banks.startSession(end_user_id);
    const query = new URLSearchParams({ redirect_uri, cancel_uri });
    return c.json({
      session_id: id,
      auth_url: `${addressOf('outside')}/bank-pages/${region}/${id}?${query}`,
      expires_at: Math.floor(Date.now() / 1000) + 5 * 86_400,
    });
  });

  const linkedTo = (holder: string | undefined): BankAccount[] =>
    banks.accounts().filter((account) => account.holder === holder && !account.is_unconfirmed);

  app.get('/v1/consent', (c) =>
    c.json(
      linkedTo(c.req.query('end_user_id')).map(({ consent, bank, agreed_at }) => ({
        arrangement_id: consent,
        active: true,
        created_at: agreed_at,
        institution_id: bank === 'test' ? TEST_INSTITUTION : '40',
        institution_name: bank === 'test' ? 'Test Bank' : 'Wattle Bank',
      })),
    ),
  );
  app.delete('/v1/consent/:id', (c) => {
    const ended = banks.accounts().filter(({ consent }) => consent === c.req.param('id'));
    for (const { id } of ended) banks.end(id);
    return ended.length ? c.body(null, 204) : c.json({ name: 'NotFound' }, 404);
  });
  app.get('/v1/banking/accounts', (c) =>
    c.json({
      accounts: linkedTo(c.req.query('end_user_id')).map(({ id, consent, last4 }) => ({
        account_id: id,
        arrangement_id: consent,
        display_name: 'Business account',
        masked_number: `xxx-xxx xxxxx${last4}`,
      })),
    }),
  );
  app.get('/v1/banking/balances', (c) =>
    c.json({
      balances: linkedTo(c.req.query('end_user_id')).map(({ id, balance }) => ({
        account_id: id,
        current_balance: amountOf(balance),
      })),
    }),
  );
  app.get('/v1/banking/transactions', (c) => {
    const { end_user_id, account_id, status, from = '', ...page } = c.req.query();
    const known = linkedTo(end_user_id).some(({ id }) => id === account_id);
    const all = banks.ledger
      .list('bank_line')
      .filter((line) => known && line.account === account_id && line.status !== 'void')
      .filter(
        (line) => (status === 'PENDING') === (line.status === 'pending') && line.day >= from.slice(0, 10),
      );
    const start = Number(page['page[after]'] ?? 0);
    const end = start + Math.min(Number(page['page[size]'] ?? 25), MOST_ON_A_PAGE);
    return c.json({
      transactions: all.slice(start, end).map((line) => ({
        fiskil_id: line.id,
        account_id,
        description: line.description,
        amount: amountOf(line.cents),
        currency: line.currency,
        status: line.status.toUpperCase(),
        ...(line.status === 'posted' && { posting_date_time: `${line.day}T00:00:00Z` }),
      })),
      links: end < all.length ? { next: `https://elsewhere.example/next?page[after]=${end}` } : {},
    });
  });
  return app;
}

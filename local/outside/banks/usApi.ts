/*
 * Answers HTTP requests about bank accounts and their lines from the ledger that `banks` carries,
 * and reshapes the stored records into the API's format. Sessions start, and accounts end, through
 * `banks`, while a subscription is written to the ledger right here. The two answer helpers shape
 * each account or line that leaves, so stored fields such as `holder` or `consent` stay inside.
 */
import { Hono } from 'hono';
import { z } from 'zod';
import { formOf, listAnswer } from '../cards/forms.ts';
import { type BankAccount, type BankLine, newId } from '../cards/ledger.ts';
import type { Banks } from './banks.ts';

/**
 * A day without a time is read as midnight UTC, so "1970-01-02" becomes 86400.
 */
const seconds = (day: string) => Date.parse(day) / 1000;
const Holder = z.object({ account_holder: z.object({ customer: z.string() }) });

const accountAnswer = ({ id, bank, last4, balance, is_ended, is_subscribed }: BankAccount) => ({
  object: 'financial_connections.account',
  id,
  status: is_ended ? 'disconnected' : 'active',
  institution_name: bank === 'test' ? 'Test Bank' : 'Prairie Bank',
  display_name: 'Business checking',
  last4,
  balance: { current: { usd: balance } },
  subscriptions: is_subscribed ? ['transactions'] : null,
  livemode: bank === 'live',
});

const lineAnswer = ({ id, account, description, cents, currency, status, day }: BankLine) => ({
  object: 'financial_connections.transaction',
  id,
  account,
  description,
  amount: cents,
  currency,
  status,
  status_transitions: { posted_at: status === 'posted' ? seconds(day) : null, void_at: null },
  transacted_at: seconds(day),
});

/** The part of the card processor's REST API that reads American bank accounts. */
export function usBankApi(banks: Banks): Hono {
  const { ledger } = banks;
  const app = new Hono();
  app.post('/customers', (c) => c.json({ object: 'customer', id: newId('cus') }));

  const path = '/financial_connections';
  app.post(`${path}/sessions`, async (c) => {
    const { id, client_secret } = banks.startSession((await formOf(c, Holder)).account_holder.customer);
    return c.json({ object: 'financial_connections.session', id, client_secret });
  });
  app.get(`${path}/accounts`, (c) => {
    const holder = c.req.query('account_holder[customer]');
    // Without the query parameter `holder` is undefined, which equals no stored holder, so the
    // list comes back empty.
    const all = ledger.list('bank_account').filter((one) => one.holder === holder && !one.is_unconfirmed);
    return c.json(listAnswer(all.map(accountAnswer)));
  });
  app.get(`${path}/accounts/:id`, (c) =>
    c.json(accountAnswer(ledger.get('bank_account', c.req.param('id')))),
  );
  // The pattern admits these three words alone. A refresh changes nothing and answers with the
  // account as stored.
  app.post(`${path}/accounts/:id/:action{subscribe|refresh|disconnect}`, (c) => {
    const { id, action } = c.req.param();
    if (action === 'disconnect') return c.json(accountAnswer(banks.end(id)));
    const account = ledger.get('bank_account', id);
    return c.json(
      accountAnswer(action === 'subscribe' ? ledger.put({ ...account, is_subscribed: true }) : account),
    );
  });
  app.get(`${path}/transactions`, (c) => {
    const { account, limit = '10', starting_after, 'transacted_at[gte]': since = '0' } = c.req.query();
    // The ledger lists oldest first, so the reversal puts the latest lines on the first page.
    const all = ledger
      .list('bank_line')
      .filter((line) => line.account === account && seconds(line.day) >= Number(since))
      .reverse();
    const start = all.findIndex(({ id }) => id === starting_after) + 1;
    const end = start + Number(limit);
    return c.json({ ...listAnswer(all.slice(start, end).map(lineAnswer)), has_more: end < all.length });
  });
  return app;
}

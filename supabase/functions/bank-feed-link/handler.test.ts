import { expect, test } from 'vitest';
import { bankDay } from '../../../local/outside/banks/newLines.ts';
import { insertRows } from '../../../local/rows.ts';
import { startSession } from '../../../local/auth/sessions.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient, anInvoice } from '../../../tests/support/records.ts';
import type { BankConnection, LiveFeed } from '../_shared/bank/types.ts';

const backend = freshBackend();

const us = () => backend.regions.US;
async function ask(action: string, fields = {}) {
  const { access_token } = await startSession(us(), people.owner.id);
  const response = await fetch(`${us().url}/functions/v1/bank-feed-link`, {
    method: 'POST',
    headers: { authorization: `Bearer ${access_token}` },
    body: JSON.stringify({ action, ...fields }),
  });
  return response.json();
}

test('an American bank, from the processor’s sheet to a payment that its bank takes back', async () => {
  const client = aClient({ name: 'Rosa Diaz' });
  const created_at = new Date(Date.now() - 5 * 86_400_000).toISOString();
  const invoice = anInvoice({
    client_id: client.id,
    invoice_number: 77,
    total_amount: 71,
    net_amount: 71,
    created_at,
  });
  await insertRows(us().db, 'clients', [client]);
  await insertRows(us().db, 'invoices', [invoice]);

  us().banks.nextHistory([]);
  const begun = await ask('session');
  expect(begun).toMatchObject({ publishable_key: expect.any(String), client_secret: expect.any(String) });
  await us().banks.choose(begun.session_id);
  const { connections, waiting } = await ask('complete', { session_id: begun.session_id });
  expect(waiting).toBeUndefined();
  expect(connections).toMatchObject([{ status: 'active', institution_name: 'Prairie Bank' }]);

  // More lines than a page of the processor's list holds, most of them money out.
  const purchases = Array.from({ length: 120 }, (_, i) => ({ description: `STORE ${i}`, cents: -500 - i }));
  const [deposit] = us().banks.post([{ description: 'ZELLE FROM ROSA DIAZ', cents: 7100 }, ...purchases]);
  await us().banks.report();
  const feed = await ask('feed');
  expect(feed.transactions).toHaveLength(121);
  const line = feed.transactions.find(({ amountCents }: { amountCents: number }) => amountCents > 0);
  expect(line).toMatchObject({ action: 'auto_confirmed', reason: 'unique', invoiceIds: [invoice.id] });
  expect(feed.autoUnseen).toBe(1);
  expect((await ask('feed')).autoUnseen).toBe(0);

  us().banks.change(deposit!.id, { status: 'void' });
  expect(await ask('sync', { balance: true })).toMatchObject({ added: 0 });
  const { transactions } = await ask('undo', { transaction_id: line.id });
  expect(transactions.find(({ id }: { id: string }) => id === line.id)).toMatchObject({ reason: 'void' });

  expect(await ask('disconnect', { connection_id: connections[0].id })).toMatchObject({ ok: true });
  expect((await ask('reconcile')).connections).toMatchObject([{ status: 'disconnected' }]);
});

test('the history of a new account is waited for, as the processor reads it in the background', async () => {
  us().banks.nextHistory([{ description: 'ZELLE DEPOSIT', cents: 4100 }]);
  const code = 'financial_connections_no_successful_transaction_refresh';
  const refused = { status: 400, body: { error: { type: 'invalid_request_error', code } } };
  backend.faults.next({ at: 'outside', path: /financial_connections\/transactions$/ }, refused);
  const { session_id } = await ask('session');
  await us().banks.choose(session_id);
  const { connections } = await ask('complete', { session_id });
  expect(connections.at(-1)).toMatchObject({ status: 'active', sync_error: null, history_note: 'waiting' });

  await us().banks.report();
  const { connections: later } = await ask('list');
  expect(later.at(-1)).toMatchObject({ history_note: null, last_synced_at: expect.any(String) });
});

test('a bank that is linked again takes the place of its broken account, and what came meanwhile is new', async () => {
  const { session_id } = await ask('session');
  await us().banks.choose(session_id);
  await ask('complete', { session_id });
  const broken = us().banks.accounts().at(-1)!;
  us().banks.end(broken.id);
  const old = (await ask('reconcile')).connections.at(-1);
  expect(old.status).toBe('inactive');

  const sql = `update bank_feed_connections set created_at = $1, last_synced_at = $2 where id = $3`;
  await us().db.query(sql, [bankDay('US', 60), `${bankDay('US', 5)}T18:00:00Z`, old.id]);

  us().banks.ledger.put({ ...broken, id: 'fca_again' });
  const lines = [5, 4].map((days) => ({ description: 'ROSA', cents: 6100, day: bankDay('US', days) }));
  us().banks.post(lines, 'fca_again');
  const { connections } = await ask('reconcile');
  expect(connections.find(({ id }: BankConnection) => id === old.id).status).toBe('disconnected');
  const { transactions }: LiveFeed = await ask('feed');
  const isHistoric = lines.map(({ day }) => transactions.find(({ date }) => date === day)?.historic);
  expect(isHistoric).toEqual([true, false]);
});

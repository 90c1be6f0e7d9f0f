import { randomUUID } from 'node:crypto';
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { startSession } from '../../local/auth/sessions.ts';
import { createUser } from '../../local/auth/users.ts';
import { sharedSender } from '../../local/outside/sms.ts';
import type { Json } from '../../src/core/database.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { READY_TO_BILL } from '../../tests/support/cards.ts';
import { someTerms } from '../../tests/support/contracts.ts';
import { people } from '../../tests/support/people.ts';
import {
  aClient,
  aContract,
  aJob,
  aMember,
  anExpense,
  anInvoice,
  aSeasonalPlan,
} from '../../tests/support/records.ts';
import { markAddressTold, signInOnSite } from '../../tests/support/site.ts';
import { dayIn, zoneAt } from '../../tests/support/sms.ts';

// Edge functions bypass row security, so each must check who owns the rows that its caller names.

const backend = freshBackend();
const region = () => backend.regions.AU;

/** Requests to the functions that take ids of rows. For the rows' owner, each changes or returns something. */
const REQUESTS: Record<string, ((ids: Ids) => object)[]> = {
  'bank-feed-au': [
    ({ id }) => ({ action: 'disconnect', connection_id: id }),
    ({ id }) => ({ action: 'dismiss', transaction_id: id }),
    ({ id, invoice }) => ({ action: 'confirm', transaction_id: id, invoice_id: invoice }),
    ({ id }) => ({ action: 'complete', session_id: id }),
  ],
  'bank-feed-link': [({ id }) => ({ action: 'dismiss', transaction_id: id })],
  'batch-charge-jobs': [({ done }) => ({ jobIds: [done], forceInvoice: true })],
  'batch-notify': [({ visit }) => ({ jobIds: [visit] }), ({ visit }) => ({ jobIds: [visit], preview: true })],
  'books-crew-pay': [
    ({ business }) => ({ businessId: business, startKey: null, endKey: null, isRegistered: true }),
  ],
  'books-receipt': [({ business, expense }) => ({ business, expense })],
  'client-portal': [
    ({ client }) => ({ action: 'stop', clientId: client }),
    ({ newClient }) => ({ action: 'set_up', clientId: newClient }),
  ],
  'confirm-statement-payment': [({ id, invoice }) => ({ proposal: id, invoiceIds: [invoice] })],
  'contract-actions': [
    ({ contract }) => ({
      action: 'send',
      contract_id: contract,
      channel: 'email',
      expected_updated_at: null,
    }),
    ({ contract }) => ({ action: 'cancel', contract_id: contract }),
    ({ contract }) => ({
      action: 'handoff',
      contract_id: contract,
      purpose: 'invite',
      channel: 'sms',
      outcome: 'opened',
    }),
    ({ contract, season }) => ({ action: 'link', contract_id: contract, plan_id: season }),
    ({ contract, quote }) => ({ action: 'link_quote', contract_id: contract, quote_id: quote }),
  ],
  'create-payment-sheet': [({ invoice }) => ({ invoiceId: invoice })],
  'generate-invoice-links': [({ invoice }) => ({ invoiceId: invoice })],
  'import-clients': [
    ({ business }) => ({
      action: 'extract',
      target_user_id: business,
      sources: [{ format: 'csv', data: 'name,phone\nBo Moss,0400 000 001', label: 'clients.csv' }],
    }),
    ({ id }) => ({ action: 'match', session_id: id }),
    ({ id }) => ({ action: 'confirm', session_id: id, revision: '1', decisions: [] }),
    ({ id }) => ({ action: 'undo', session_id: id }),
  ],
  'instant-payout/create': [({ id }) => ({ amount: 1, currency: 'aud', destination: 'card', requestId: id })],
  'invoice-mark-paid': [({ invoice }) => ({ invoiceId: invoice })],
  'reset-crew-password': [({ membership }) => ({ crewMemberId: membership, newPassword: 'Correct horse 7' })],
  'send-autopay-setup-email': [
    ({ client }) => ({ clientId: client, setupUrl: `https://pay.example/${client}` }),
  ],
  'send-bulk-email': [({ client }) => ({ clientIds: [client], message: 'We have closed. Call Bo.' })],
  'send-invoice-email': [({ invoice }) => ({ invoiceId: invoice })],
  'send-push-notification': [({ member }) => ({ user_id: member, title: 'Hello', body: 'Call Bo.' })],
  'sms-pack-checkout': [({ id }) => ({ action: 'outcome', pack: id })],
  'sms-send': [
    ({ client, visit }) => ({
      action: 'send',
      template: 'booking_confirmation',
      client_id: client,
      job_id: visit,
      idempotency_key: randomUUID(),
    }),
    ({ client, invoice }) => ({
      action: 'preview',
      template: 'invoice_send',
      client_id: client,
      invoice_id: invoice,
    }),
    ({ id }) => ({ action: 'cancel', message_id: id }),
    ({ client }) => ({ action: 'mark_read', client_id: client }),
  ],
  'stripe-charge-client': [({ billed, invoice }) => ({ jobId: billed, invoiceId: invoice })],
  'stripe-connect-oauth/complete': [({ id }) => ({ result: id })],
  'stripe-create-setup-link': [({ client }) => ({ clientId: client })],
  'support-chat': [({ business }) => ({ action: 'status', expected_business_id: business })],
  'sync-stripe-customer': [({ client }) => ({ clientId: client })],
};

/** Functions whose callers name no rows, or open a row by a secret, such as a link's token. */
const WITHOUT_IDS =
  `bank-data-webhook card-link contract-page create-operator crew-login extract-receipt find-places
  gmail-sender help-assistant inbound-receipts invoice-page keep-apple-sign-in log-events microsoft-sender
  mileage-distances mobile-redirect model-consent orvane-weights pdf-invoice reconcile-statement region-resolver
  resend-webhook road-distances send-debug-report site-sign-in slack-notify sms-sender-setup sms-webhook
  stripe-connect-onboarding stripe-create-account-session stripe-webhook unsubscribe`.split(/\s+/);

type Ids = Awaited<ReturnType<typeof newRows>>;

/** Adds a row of each kind to a business, and returns their ids. */
async function newRows(business: string) {
  const own = { user_id: business };
  const email = `${randomUUID()}@clients.example`;
  const client = aClient({ ...own, email, phone: '0412 551 001', stripe_customer_id: 'cus_ada' });
  const newClient = aClient({ ...own, email });
  const of = { ...own, client_id: client.id };
  const items = [{ description: 'Mowing', price: 60 }];
  const invoice = anInvoice({ ...of, share_token: randomUUID(), items });
  const quote = anInvoice({ ...of, type: 'quote' });
  const billed = aJob({ ...of, invoice_id: invoice.id, status: 'completed', payment_status: 'invoiced' });
  const done = aJob({ ...of, status: 'completed' });
  const visit = aJob({ ...of, scheduled_date: dayIn(3) });
  const season = aSeasonalPlan(of);
  const terms: object = someTerms();
  const contract = aContract({ ...of, status: 'sent', terms: terms as Json });
  const expense = anExpense({ ...own, receipt_url: receiptOf(business) });
  const member = randomUUID();
  const membership = aMember({ business_id: business, user_id: member, display_name: member });
  // One id for the rows of all other tables
  const id = randomUUID();

  await createUser(region(), { id: member, email: `${member}@test.example` });
  await backend.insert('profiles', [{ id: member }]);
  await region().db.query('update profiles set push_token = $1 where id = $2', [
    `ExponentPushToken[${member}]`,
    member,
  ]);
  await backend.insert('business_members', [membership]);
  await backend.insert('clients', [client, newClient]);
  await backend.insert('invoices', [invoice, quote]);
  await backend.insert('jobs', [billed, done, visit]);
  await backend.insert('seasonal_plans', [season]);
  await backend.insert('contracts', [contract]);
  await backend.insert('expenses', [expense]);
  const card = { brand: 'card', platform_customer_id: 'cus_ada', platform_payment_method_id: 'pm_ada' };
  await backend.insert('payment_authorities', [{ merchant_id: business, client_id: client.id, ...card }]);
  await backend.insert('setup_links', [{ ...of, url: `https://pay.example/${client.id}` }]);
  await backend.insert('unsubscribe_links', [{ ...own, email }]);
  await backend.insert('accountant_links', [{ ...own, accountant_email: email }]);
  await markAddressTold(backend, email);
  await backend.insert('bank_feed_connections', [{ ...own, id, account_ref: id }]);
  const deposit = { description: 'ADA', amount_cents: 6000, status: 'posted', posted_on: dayIn(-1) } as const;
  await backend.insert('bank_feed_transactions', [
    { ...own, id, connection_id: id, line_ref: id, ...deposit },
  ]);
  await backend.insert('bank_link_sessions', [{ ...own, id, member_id: business }]);
  const proposal = {
    credit: { amount: 60, date: dayIn(-30), description: 'ADA', fingerprint: id },
    candidates: [{ invoiceIds: [invoice.id], note: 'amount', clientId: client.id }],
    expires_at: '2100-01-01',
  };
  await backend.insert('statement_proposals', [{ ...own, id, member_id: business, ...proposal }]);
  await backend.insert('import_sessions', [{ ...own, id, member_id: business, revision: '1' }]);
  const payout = { kind: 'payout', request: {}, answer: { success: true, payoutId: id } };
  await backend.insert('request_answers', [{ ...own, request_id: id, ...payout }]);
  const pack = { credits: 250, amount_cents: 2000, currency: 'aud', checkout_id: id };
  await backend.insert('sms_packs', [{ ...own, id, ...pack }]);
  await backend.insert('sms_messages', [
    {
      ...of,
      id,
      direction: 'out',
      kind: 'reminder',
      body: 'Hi',
      status: 'scheduled',
      send_after: '2100-01-01',
    },
    { ...of, direction: 'in', kind: 'reply', body: 'Thanks', status: 'received' },
  ]);
  await backend.insert('account_setups', [{ ...own, id, via: 'linked', stripe_account_id: `acct_${id}` }]);
  return {
    business,
    client: client.id,
    newClient: newClient.id,
    invoice: invoice.id,
    quote: quote.id,
    billed: billed.id,
    done: done.id,
    visit: visit.id,
    season: season.id,
    contract: contract.id,
    expense: expense.id,
    membership: membership.id,
    member,
    id,
    email,
  };
}

const receiptOf = (business: string) => `${business}/receipt.txt`;

// Gives the stranger's business the same abilities, so that nothing else refuses its requests.
beforeAll(async () => {
  for (const who of ['owner', 'stranger'] as const) {
    const { id } = people[who];
    const account = { stripe_account_id: `acct_${id}`, stripe_onboarded: true };
    const fields = { ...READY_TO_BILL, ...account, tzid: zoneAt(12), phone: '0491 570 006' };
    for (const [column, value] of Object.entries(fields))
      await region().db.query(`update profiles set ${column} = $1 where id = $2`, [value, id]);
    await backend.insert('sms_senders', [sharedSender(id, 'AU')]);
    const receipts = (await backend.clientFor(who)).storage.from('expense-receipts');
    expect((await receipts.upload(receiptOf(id), 'Fuel')).error).toBeNull();
  }
});

/** All rows, messages and payments that contain one of the ids. Each begins with its table or kind. */
async function tracesOf(ids: string[]): Promise<Set<string>> {
  const { db, outbox, cards } = region();
  const { rows: tables } = await db.query<{ read: string }>(
    `select format('select %L || to_jsonb(t)::text as trace from %s t', oid::regclass || ' ', oid::regclass) as read
     from pg_class where relkind = 'r' and relnamespace::regnamespace::text in ('public', 'private', 'auth', 'storage')`,
  );
  const { rows } = await db.query<{ trace: string }>(tables.map(({ read }) => read).join(' union all '));
  const traces = [
    ...rows.map(({ trace }) => trace),
    ...outbox.list().map((message) => `${message.kind} ${JSON.stringify(message)}`),
    ...cards.payments().map((payment) => `payment ${JSON.stringify(payment)}`),
  ];
  return new Set(traces.filter((trace) => ids.some((id) => trace.includes(id))));
}

const UUID = /[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}/g;
const DENIED = '{"success":false,"code":"access_denied","error":"Access denied"}';

/** Returns the answer, and the tables in which rows with `watched` ids have changed. */
async function askAsStranger(path: string, body: object, email: string, watched: string[]) {
  const { url, keys } = region();
  const { access_token } = await startSession(region(), people.stranger.id);
  const headers = {
    apikey: keys.anonKey,
    authorization: `Bearer ${access_token}`,
    // Also signed in as a client and accountant of the stranger
    ...(await signInOnSite(backend, email)),
  };
  const before = await tracesOf(watched);
  const request = { method: 'POST', headers, body: JSON.stringify(body) };
  const response = await fetch(`${url}/functions/v1/${path}`, request);
  const answer = (await response.text()).replace(UUID, '*');
  await backend.settle();
  const changed = (await tracesOf(watched)).symmetricDifference(before);
  return { answer, changed: new Set([...changed].map((trace) => trace.split(' ')[0])) };
}

test.each(Object.entries(REQUESTS))('%s does nothing with rows of another business', async (path, all) => {
  for (const requestFor of all) {
    const own = await newRows(people.stranger.id);
    const others = await newRows(people.owner.id);
    const ask = (ids: Ids, watched: string[]) => askAsStranger(path, requestFor(ids), own.email, watched);
    const named = (Object.keys(own) as (keyof Ids)[]).filter((key) =>
      JSON.stringify(requestFor(own)).includes(own[key]),
    );
    expect(named, 'a request with ids').not.toEqual([]);
    const refusals = [];
    // The other business's ids, all at once and one at a time among own ids: a function may check only one.
    for (const keys of named.length > 1 ? [named, ...named.map((key) => [key])] : [named]) {
      const nobodys = randomUUID();
      const idsBy = (idOf: (key: keyof Ids) => string): Ids => ({
        ...own,
        ...Object.fromEntries(keys.map((key) => [key, idOf(key)])),
      });
      const refusal = await ask(
        idsBy(() => nobodys),
        [nobodys],
      );
      const { answer, changed } = await ask(
        idsBy((key) => others[key]),
        Object.values(others),
      );
      expect(changed, `changed with another's ${keys.join()}`).toEqual(refusal.changed);
      expect([refusal.answer, DENIED], `answered with another's ${keys.join()}`).toContain(answer);
      refusals.push(refusal);
    }
    // With own ids the request must do something, or it would prove nothing.
    const done = await ask(own, Object.values(own));
    for (const refusal of refusals) expect(done, 'done with own ids').not.toEqual(refusal);
  }
});

test('each function that takes ids has its request here', async () => {
  const known = [...Object.keys(REQUESTS).map((path) => path.split('/')[0]!), ...WITHOUT_IDS];
  const mends = [];
  for (const name of readdirSync(import.meta.dirname)) {
    if (known.includes(name) || !existsSync(join(import.meta.dirname, name, 'handler.ts'))) continue;
    const { answer } = await askAsStranger(name, {}, '', []);
    if (answer.includes('"server_only"')) continue;
    mends.push(`Add to REQUESTS what ${name} is asked with ids, or to WITHOUT_IDS if it takes none`);
  }
  expect(mends).toEqual([]);
});

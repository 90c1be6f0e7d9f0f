/*
 * Exercises the client portal over HTTP, with a mail service and a card processor whose traffic
 * the tests can inspect, hold back or make fail. A test stores records, signs in with an e-mail
 * address and compares what the page answers. `pageOf` keeps the session and returns functions
 * that use it; `aPayingClient` adds an owed invoice to that, and `withLateReport` builds on both.
 * Nothing is cached between reads, so a test can change the database after signing in and see the
 * effect in its next read.
 */
import { expect, test } from 'vitest';
import { inTransaction } from '../../../local/db.ts';
import type { Row } from '../../../local/rows.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { anOwedInvoice, follow, setBusiness, withCardAccount } from '../../../tests/support/cards.ts';
import { runServerJob } from '../../../tests/support/billing.ts';
import { onDeno } from '../../../tests/support/deno.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { untilOneWaits } from '../../../tests/support/locks.ts';
import { MAIL_SERVICE, sendQueuedMails } from '../../../tests/support/mail.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient, aJob, anInvoice, aSeasonalPlan, seasonalTerms } from '../../../tests/support/records.ts';
import { markAddressTold, signInOnSite } from '../../../tests/support/site.ts';
import { zoneAt } from '../../../tests/support/sms.ts';
import type { PortalReadAnswer, PortalRequest } from './wire.ts';

const backend = freshBackend();
withCardAccount(backend);
const region = () => backend.regions.AU;

/** The page of a client who has signed in with this e-mail address. */
async function pageOf(email: string) {
  // Without this step the page would stay empty, because a business shows only to addresses it has
  // written to. The last test leaves it out and at first reads no business.
  await markAddressTold(backend, email);
  const headers = await signInOnSite(backend, email);
  const ask = async (request: PortalRequest) => {
    const url = `${region().url}/functions/v1/client-portal`;
    // The HTTP status isn't looked at, so a refusal comes back as an object such as `{ success:
    // false, code: 'access_denied' }`, which tests compare directly.
    return (await fetch(url, { method: 'POST', headers, body: JSON.stringify(request) })).json();
  };
  const read = async (language: 'en' | 'es' = 'en') =>
    ((await ask({ action: 'read', language })) as PortalReadAnswer).businesses;
  // Reads the page anew at each call and looks only at the first client of the first business. It
  // gives undefined if the page shows no business.
  return { ask, read, autopay: async () => (await read())[0]?.clients[0]?.autopay };
}

/** A client with an invoiced visit, and a saved card unless `authority` is null. */
async function aPayingClient(authority?: Parameters<typeof anOwedInvoice>[2]) {
  const owed = await anOwedInvoice(backend, {}, authority);
  const email = `${owed.clientId}@home.example`;
  // The client's id makes the address unique, so the page and `mails` hold only what concerns this
  // client.
  await region().db.query('update clients set email = $1 where id = $2', [email, owed.clientId]);
  const page = await pageOf(email);
  return {
    ...owed,
    ...page,
    mails: () =>
      region()
        .outbox.list()
        .filter(({ to }) => to === email),
    stop: () => page.ask({ action: 'stop', clientId: owed.clientId }),
    setUp: () => page.ask({ action: 'set_up', clientId: owed.clientId }),
    charge: () => callFunction(backend, 'owner', 'stripe-charge-client', owed),
  };
}

test('who was archived gets in while they owe or have a season, but sets up no AutoPay', async () => {
  // With null no card is saved, so AutoPay can be set up at first. That makes the later `canSetUp:
  // false` the effect of archiving alone.
  const client = await aPayingClient(null);
  const { db } = region();
  const ids = [client.clientId];
  const [archived] = (await client.read())[0]!.clients;
  expect(archived!.autopay.canSetUp).toBe(true);
  await db.query('update clients set archived = true where id = $1', ids);
  expect((await client.read())[0]!.clients).toMatchObject([{ owed: [{}], autopay: { canSetUp: false } }]);
  // Once the invoice is paid, nothing keeps the archived client on the page. The seasonal plan
  // below brings them back until its billing is completed.
  await db.query(`update invoices set status = 'paid', paid_at = now() where client_id = $1`, ids);
  expect(await client.read()).toEqual([]);
  await backend.insert('seasonal_plans', [aSeasonalPlan({ client_id: client.clientId })]);
  expect(await client.read()).toHaveLength(1);
  await db.query(`update seasonal_plans set billing_status = 'completed' where client_id = $1`, ids);
  expect(await client.read()).toEqual([]);
});

test('a client reads what they were told by each business, and nothing else', async () => {
  await setBusiness(backend, { business_name: 'Olive Lawns', phone: '0400 000 001' });
  // The address matches in spite of the leading space and the capitals. `bo` is found through
  // `cc_email` and `elsewhere` through `invoice_email`, so three records in two businesses belong
  // to one reader. `former` has the address too, but is archived and owes nothing.
  const ada = aClient({ email: ' Ada@Home.example', address_text: '1 Fern St', notes: 'SECRET' });
  const bo = aClient({ name: 'Abe Fern', email: 'bo@home.example', cc_email: 'ada@home.example' });
  const elsewhere = aClient({ user_id: people.stranger.id, invoice_email: 'ada@home.example' });
  const other = aClient({ name: 'SECRET', email: 'other@home.example' });
  const former = aClient({ name: 'SECRET', email: 'ada@home.example', archived: true });
  await backend.insert('clients', [ada, bo, elsewhere, other, former]);

  // Raised before use, so numbers follow the order of the calls, not of the insert: `voided` is
  // 98, `queued` 99, `partlyRefunded` 100, and the first invoice in the list below 101. Adding a
  // call in between shifts the numbers expected further down.
  let number = 97;
  const bill = (fields: Partial<Row<'invoices'>>) =>
    anInvoice({ client_id: ada.id, invoice_number: ++number, issue_date: '2025-04-01', ...fields });
  const offerFrom = (start_date: string) => seasonalTerms({ start_date, next_billing_date: start_date });
  const voided = bill({ status: 'void', due_date: '2040-06-10' });
  const queued = bill({ status: 'sent' });
  const partlyRefunded = bill({ status: 'paid', paid_at: '2025-04-02T02:00:00Z', share_token: 'part' });
  await backend.insert('invoices', [
    bill({ due_date: '2025-04-10', share_token: 'overdue', total_amount: 1250 }),
    bill({ due_date: '2040-04-10', share_token: 'due' }),
    bill({ due_date: '2040-05-10', status: 'failed' }),
    bill({ status: 'paid', paid_at: '2025-04-03T02:00:00Z', share_token: null }),
    bill({
      type: 'quote',
      valid_until: '2040-04-10',
      share_token: 'quote',
      quote_meta: offerFrom('2040-04-10'),
    }),
    queued,
    anInvoice({ client_id: ada.id, sent_via: 'none' }),
    partlyRefunded,
    bill({ status: 'draft' }),
    bill({ status: 'void', last_sent_at: '2025-04-01T00:00:00Z' }),
    voided,
    bill({ type: 'quote', valid_until: '2025-04-10' }),
    bill({ type: 'quote', quote_meta: offerFrom('2025-04-10') }),
    bill({ type: 'quote', accepted_at: '2025-04-02T00:00:00Z' }),
    bill({ client_id: other.id }),
  ]);
  // Only the refund that succeeded counts, so the page says $15.00 and not $24.00.
  const refund = { user_id: people.owner.id, invoice_id: partlyRefunded.id };
  await backend.insert('invoice_refunds', [
    { ...refund, status: 'succeeded', amount: 15 },
    { ...refund, status: 'failed', amount: 9 },
  ]);
  // An invoice that still waits here to be sent hasn't reached the client. INV-99 is therefore
  // missing from what the page lists as owed, although its status is `sent`.
  await backend.insert('invoices_to_collect', [
    { invoice_id: queued.id, user_id: people.owner.id, way: 'email' },
  ]);
  const paidTwice = bill({ status: 'paid', paid_at: '2025-04-01T02:00:00Z' });
  await backend.insert('invoices', [paidTwice]);
  const late = { user_id: people.owner.id, status: 'succeeded', is_unmatched: true } as const;
  // Both payments are unmatched, but the invoice's own status decides where each shows: the void
  // one is owed with `ask_first`, the paid one is listed as `paid_again`.
  await backend.insert('card_payments', [
    { ...late, invoice_id: voided.id, intent_id: 'pi_late', via: 'checkout', amount_cents: 6000 },
    { ...late, invoice_id: paidTwice.id, intent_id: 'pi_twice', via: 'checkout', amount_cents: 3333 },
  ]);

  // The notes and the price are marked with values that occur nowhere else, so that one search
  // through the whole answer shows whether either leaked.
  const visit = (day: string, fields: Partial<Row<'jobs'>> = {}) =>
    aJob({ client_id: ada.id, scheduled_date: day, notes: 'SECRET', price: 777.77, ...fields });
  const [estimated, moved] = [visit('2040-04-12'), visit('2040-04-13')];
  // Four of these must show, counting the two above. The archived, the skipped, the past and the
  // other client's visit must not. The visit at 10:00 has only a `start_time`, which isn't a
  // promise to the client, so it shows without a time.
  await backend.insert('jobs', [
    estimated,
    moved,
    visit('2040-04-11', { fixed_start_time: '8:00', location_address: '2 Moss St' }),
    visit('2040-04-16', { start_time: '10:00', service_type: 'Visita para cotizar' }),
    visit('2040-04-17', { archived: true }),
    visit('2040-04-18', { status: 'skipped' }),
    visit('2025-04-18'),
    visit('2040-04-19', { client_id: other.id }),
  ]);
  const jobIds = [estimated.id, moved.id];
  const etas = { [estimated.id]: '14:30', [moved.id]: '15:30' };
  await callFunction(backend, 'owner', 'batch-notify', { jobIds, etas });
  await sendQueuedMails(backend);
  // The client was told 15:30 for 13 April. After the move to 15 April that time no longer holds,
  // so the visit shows without one, while the visit that stayed keeps its 2:30 pm.
  await region().db.query(`update jobs set scheduled_date = '2040-04-15' where id = $1`, [moved.id]);

  const { read } = await pageOf('ada@home.example');
  const businesses = await read();
  expect(JSON.stringify(businesses)).not.toMatch(/SECRET|777\.77/);
  expect(businesses.map(({ name, clients }) => [name, clients.length])).toContainEqual(['Olive Lawns', 2]);
  expect(businesses).toHaveLength(2);
  const { phone, clients } = businesses.find(({ id }) => id === people.owner.id)!;
  expect(phone).toBe('0400 000 001');
  // Ada's record comes first because she has invoices to pay and Abe Fern has none.
  const [own, partners] = clients;
  expect(partners).toMatchObject({ id: bo.id, name: 'Abe Fern', owed: [], paid: [], quotes: [], visits: [] });

  // Drops the id, which differs at each run. Overwriting it keeps its place as the first key, and
  // `slice(1)` then cuts it off, so this works only while `id` is the first field of a visit.
  const pick = (rows: object[]) => rows.map((row) => Object.values({ ...row, id: undefined }).slice(1));
  expect(own!.owed.map((one) => [one.number, one.amount, one.standing, one.day, one.token])).toEqual([
    ['INV-101', '$1,250.00', 'overdue', '10 April 2025', 'overdue'],
    ['INV-102', '$60.00', 'due', '10 April 2040', 'due'],
    ['INV-103', '$60.00', 'failed', '10 May 2040', null],
    // This invoice was cancelled while the client paid it.
    ['INV-98', '$60.00', 'ask_first', '10 June 2040', null],
  ]);
  expect(own!.paid.map((one) => [one.number, one.standing, one.day, one.refunded, one.token])).toEqual([
    ['INV-104', 'paid', '3 April 2025', null, null],
    ['INV-100', 'paid', '2 April 2025', '$15.00', 'part'],
    // Paid by a bank deposit, and then by card too.
    ['INV-112', 'paid_again', '1 April 2025', null, null],
  ]);
  expect(own!.quotes.map((one) => [one.number, one.validUntil, one.token])).toEqual([
    ['#105', '10 April 2040', 'quote'],
  ]);
  expect(pick(own!.visits)).toEqual([
    ['Wednesday, 11 April 2040', '8:00 am', 'Lawn mowing', '2 Moss St'],
    ['Thursday, 12 April 2040', '2:30 pm', 'Lawn mowing', '1 Fern St'],
    ['Sunday, 15 April 2040', null, 'Lawn mowing', '1 Fern St'],
    ['Monday, 16 April 2040', null, 'Site visit', '1 Fern St'],
  ]);

  // The language changes the dates but not the money format. A service type that the English page
  // translates to "Site visit" stays in Spanish here.
  const spanish = (await read('es')).find(({ id }) => id === people.owner.id)!.clients[0]!;
  expect(spanish.owed[0]).toMatchObject({ amount: '$1,250.00', day: '10 de abril de 2025' });
  expect(spanish.visits[0]!.day).toBe('miércoles, 11 de abril de 2040');
  expect(spanish.visits.at(-1)!.service).toBe('Visita para cotizar');
});

test('a business that gives one address to all its clients hides no other business', async () => {
  const at = (name: string, user_id: string) => aClient({ name, user_id, email: 'shared@home.example' });
  // All 51 names beginning with "Abe" sort before "Zoe". If the page took the first clients by
  // name across businesses, the second business could drop out.
  await backend.insert('clients', [
    ...Array.from({ length: 51 }, (_, place) => at(`Abe ${place}`, people.owner.id)),
    at('Zoe', people.stranger.id),
  ]);
  const { read } = await pageOf('shared@home.example');
  expect((await read()).map(({ id }) => id).sort()).toEqual([people.owner.id, people.stranger.id].sort());
});

test("whatever a business has stored, its clients' page has the processor time to open", async () => {
  const email = 'chosen@home.example';
  const stranger = [people.stranger.id];
  const { db } = region();
  await db.query(
    `insert into clients (user_id, name, email) select $1, 'x', '${email}' from generate_series(1, 50)`,
    stranger,
  );
  // Gives each of the 50 clients 5 invoices and 5 quotes, 500 documents in all, with 97,000
  // characters in both `items` and `quote_meta`. Reading those two columns would mean handling
  // about 97 million characters.
  await db.query(
    `insert into invoices (user_id, client_id, type, status, total_amount, last_sent_at, items, quote_meta)
     select user_id, id, type, 'sent', 60, now(), long, long
     from clients, unnest('{invoice, quote}'::text[]) type, generate_series(1, 5), to_json(repeat('x', 97000)) long
     where user_id = $1`,
    stranger,
  );
  // These are short but many: 50 clients with 500 paid invoices each make 25,000 rows.
  await db.query(
    `insert into invoices (user_id, client_id, status, total_amount, paid_at)
     select user_id, id, 'paid', 60, now() from clients, generate_series(1, 500) where user_id = $1`,
    stranger,
  );
  // Here the long texts are in columns that the page does show: 3,000 visits, each with 20,000
  // characters of service and as many of address.
  await db.query(
    `insert into jobs (user_id, client_id, scheduled_date, service_type, location_address)
     select user_id, id, '2040-04-10', long, long from clients, generate_series(1, 60), repeat('x', 20000) long
     where user_id = $1`,
    stranger,
  );
  await markAddressTold(backend, email);
  const headers = await signInOnSite(backend, email);
  const page = await onDeno(backend, 'client-portal');
  // Taken after the function has started, so that the limit below applies to the request and not
  // to the start.
  const before = page.processorTime();
  const body = JSON.stringify({ action: 'read', language: 'en' } satisfies PortalRequest);
  const answer = await (await fetch(page.address, { method: 'POST', headers, body })).json();
  expect(answer).toMatchObject({ success: true, businesses: [{ clients: { length: 50 } }] });
  // The hosted service ends a call after twice this time.
  expect(page.processorTime() - before).toBeLessThan(1000);
});

test('an address that the business has changed opens nothing any more', async () => {
  const client = await aPayingClient();
  expect(await client.read()).toHaveLength(1);
  // The session stays signed in with the old address. Access is decided at each request from the
  // client's current record, so reading finds nothing and both actions are refused. The business
  // itself can still charge the saved card.
  await region().db.query(`update clients set email = 'new@home.example' where id = $1`, [client.clientId]);
  expect(await client.read()).toEqual([]);
  const refused = { success: false, code: 'access_denied' };
  expect([await client.stop(), await client.setUp()]).toEqual([refused, refused]);
  expect(await client.charge()).toMatchObject({ success: true });
});

test('AutoPay that the client stops charges nothing, as the owner is told once, until the client sets it up again', async () => {
  await setBusiness(backend, { push_token: 'ExponentPushToken[olive]', card_payments_disabled: false });
  // Both amounts are in cents, so 20,000 is the $200.00 that the page shows as the limit.
  const client = await aPayingClient({ max_amount_cents: 20_000, agreed_cents: 20_000 });
  expect(await client.autopay()).toMatchObject({ state: 'on', limit: '$200.00', canSetUp: false });

  // While the business has online payments off, AutoPay shows as paused although the client's
  // authority is untouched. It is on again afterwards, or the stop below would prove nothing.
  await setBusiness(backend, { online_payments_disabled: true });
  expect(await client.autopay()).toMatchObject({ state: 'paused', canSetUp: false });
  await setBusiness(backend, { online_payments_disabled: false });

  // The second stop succeeds as well, but must not send the owner a second notice. The single
  // subject expected below checks that.
  expect([await client.stop(), await client.stop()]).toEqual([{ success: true }, { success: true }]);
  expect(await client.autopay()).toEqual({ state: 'stopped', method: null, limit: null, canSetUp: true });
  const notices = region()
    .outbox.list()
    .filter(({ data }) => JSON.stringify(data ?? '').includes(client.clientId));
  expect(notices.map(({ subject }) => subject)).toEqual(["Ada Fern's AutoPay has ended"]);
  expect(await client.charge()).toMatchObject({ code: 'setup_required' });
  // The business can't resume AutoPay.
  const resume = (await backend.clientFor('owner')).from('payment_authorities').update({ is_paused: false });
  expect((await resume.eq('client_id', client.clientId)).error?.message).toBe('autopay_paused_by_client');

  const { url } = await client.setUp();
  await region().cards.finishPage(await follow(url), 'card');
  expect(await client.autopay()).toMatchObject({
    state: 'on',
    method: { kind: 'card', brand: 'Visa', last4: '4242' },
    canSetUp: false,
  });
  expect(await client.charge()).toMatchObject({ success: true });
});

// The two points at which a stop can overtake a charge. The first pattern ends right after
// `payment_intents`, so it matches the request that creates the payment and not the one that
// confirms it.
test.each([
  ['prepared', /payment_intents$/],
  ['about to be confirmed', /payment_intents\/\w+\/confirm$/],
])('a charge that is %s takes no money once the client has stopped AutoPay', async (_case, path) => {
  const client = await aPayingClient();
  const request = { at: 'outside', path } as const;
  const held = backend.faults.next(request, 'stall');
  const charging = client.charge();
  // The stop must come while the request is held. Without this wait it could come before the
  // charge had begun, and the test would pass without trying the overlap.
  await expect.poll(() => backend.faults.requests(request), { timeout: 20_000 }).not.toEqual([]);
  expect(await client.stop()).toEqual({ success: true });
  held.release();
  expect(await charging).toMatchObject({ success: false });
  expect(client.payments()).toEqual([]);
  // The invoice is open again and no longer marked as processing, so it can be collected in
  // another way.
  expect(await client.now()).toMatchObject({ status: 'sent', processing_at: null });
  // The page has said that the business sends the invoices from now on.
  await setBusiness(backend, { tzid: zoneAt(12) });
  await runServerJob(backend, 'collect-invoices');
  expect(client.mails().map(({ subject }) => subject)).toEqual([expect.stringContaining('Invoice')]);
});

/** A client who has set AutoPay up again. `report` delivers the processor's late event for that. */
async function withLateReport() {
  const client = await aPayingClient(null);
  const { events } = region().cards;
  // The events of the first setup go through at once; those of the second are held back further
  // down, so that `report` can deliver one when a test asks for it.
  events.hold(false);
  await region().cards.finishPage(await follow((await client.setUp()).url), 'card');
  // Moves the first setup an hour into the past and leaves AutoPay paused for a card swap, so that
  // the second setup is a separate, later one.
  for (const change of [
    `update setup_links set used_at = used_at - interval '1 hour' where client_id = $1`,
    `update payment_authorities set paused_by = 'card_swap' where client_id = $1`,
  ])
    await region().db.query(change, [client.clientId]);
  events.hold(true);
  await region().cards.finishPage(await follow((await client.setUp()).url), 'card');
  const report = events.list().findLast(({ type }) => type === 'setup_intent.succeeded')!;
  // The time is in seconds, so the event claims to be a minute older than it is. That puts it
  // clearly before a stop made right after the setup.
  return { ...client, report: () => events.deliver({ ...report, created: report.created - 60 }) };
}

test('a late report of an earlier setup does not undo a stop', async () => {
  const client = await withLateReport();
  await client.stop();
  await client.report();
  expect(await client.autopay()).toMatchObject({ state: 'stopped' });
});

test('nor does one that comes while the client stops AutoPay', async () => {
  const client = await withLateReport();
  let reporting: Promise<unknown> | undefined;
  // The stop stays uncommitted while the report arrives, so the report has to wait for its lock.
  // Awaiting `reporting` inside the transaction would never end, as the lock is freed only when
  // the transaction does. It is awaited afterwards instead.
  await inTransaction(region().db, async (tx) => {
    await tx.query('select stop_autopay($1)', [client.clientId]);
    reporting = client.report();
    await untilOneWaits(region().db);
  });
  await reporting;
  expect(await client.autopay()).toMatchObject({ state: 'stopped' });
});

// PostgreSQL can't keep a zero character in text, and half of a surrogate pair has no UTF-8 form.
// `JSON.stringify` escapes both, so they reach the function intact and it has to refuse them
// itself.
test.each(['null \0', 'half \ud83d'])('what the database can’t store is refused: %j', async (text) => {
  const { ask } = await pageOf('bent@home.example');
  const answer = await ask({ action: 'read', language: 'en', opened: [text] });
  expect(answer).toMatchObject({ code: 'invalid_request' });
});

test('a business shows nothing to whom it has never written, and one that takes its name is told apart', async () => {
  const email = 'hal@home.example';
  const own = aClient({ email });
  const taken = aClient({ email: ' Hal@Home.example', user_id: people.stranger.id });
  await setBusiness(backend, { business_name: 'Olive Lawns', tzid: 'Australia/Brisbane' });
  const { db, outbox } = region();
  await db.query(`update profiles set business_name = 'Olive Lawns' where id = $1`, [people.stranger.id]);
  await backend.insert('clients', [own, taken]);
  const fake = anInvoice({ user_id: people.stranger.id, client_id: taken.id, share_token: 'fake' });
  await backend.insert('invoices', [anInvoice({ client_id: own.id, share_token: 'true' }), fake]);
  // Signs in without `markAddressTold`, unlike `pageOf`, because this test is about how a business
  // comes to count as having written.
  const headers = await signInOnSite(backend, email);
  const shown = async (opened: string[] = []) => {
    const body = JSON.stringify({ action: 'read', language: 'en', opened } satisfies PortalRequest);
    const url = `${region().url}/functions/v1/client-portal`;
    const answer = await (await fetch(url, { method: 'POST', headers, body })).json();
    return (answer as PortalReadAnswer).businesses.map(({ since, clients }) => [
      since,
      clients[0]!.owed[0]!.token,
    ]);
  };

  expect(await shown()).toEqual([]);
  // This business texts from its own phone, and its client has opened an invoice's link.
  expect(await shown(['true'])).toMatchObject([[expect.any(String), 'true']]);
  // Gives the record a fixed day to compare with: 02:00 UTC is noon on 10 April in Brisbane. It
  // also relies on the opened link having been remembered, since the next read passes no token.
  await db.query(`update told_addresses set since = '2025-04-10T02:00Z' where email = $1`, [email]);

  const letter = { clientIds: [taken.id], message: 'Your bill' };
  await callFunction(backend, 'stranger', 'send-bulk-email', letter);
  const refusal = { statusCode: 422, name: 'validation_error' };
  // The first letter is refused by the mail service, so it doesn't count as written to the client
  // and the second business stays hidden. Only the letter that gets through, the one in the
  // outbox, makes it appear.
  backend.faults.next({ ...MAIL_SERVICE, body: 'Your bill' }, { status: 422, body: refusal });
  await sendQueuedMails(backend);
  expect(await shown()).toEqual([['10 April 2025', 'true']]);
  await callFunction(backend, 'stranger', 'send-bulk-email', letter);
  await sendQueuedMails(backend);
  expect(outbox.list().filter(({ to }) => to?.toLowerCase() === email)).toHaveLength(1);
  const both = await shown();
  expect(both).toHaveLength(2);
  // Both businesses have the same name, so the day since which each has written is what tells them
  // apart.
  expect(new Set(both.map(([since]) => since)).size).toBe(2);
});

import { beforeAll, expect, test } from 'vitest';
import type { Row } from '../../local/rows.ts';
import type { Database } from '../../src/core/database.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { people, type PersonName } from '../../tests/support/people.ts';
import { aClient, aJob, anInvoice, aSeasonalPlan } from '../../tests/support/records.ts';

type Request = Database['public']['Functions']['get_invoice_history_page']['Args'];
interface Page {
  rows: ({ id: string; service_type: string } & Record<string, unknown>)[];
  counts: object;
  stats: object;
  totalCount: number;
  profile: { id: string };
  nextCursor: { date: string; id: string } | null;
}

const backend = freshBackend();

async function ask(request: Request = {}, who: PersonName = 'owner', region: 'AU' | 'UK' = 'AU') {
  const app = await backend.clientFor(who, region);
  const { data } = await app.rpc('get_invoice_history_page', request).throwOnError();
  return data as unknown as Page;
}
const countToInvoice = async () =>
  (await (await backend.clientFor('owner')).rpc('to_invoice_count').throwOnError()).data;
const services = (page: Page) => page.rows.map((row) => row.service_type);

const [abe, zoe] = [aClient({ name: 'Abe' }), aClient({ name: 'Zoë Évans' })];
const season = aSeasonalPlan({ client_id: abe.id });
const march = (day: number) => `2025-03-${String(day).padStart(2, '0')}`;

const invoice = (day: number, description: string, fields: Partial<Row<'invoices'>> = {}) =>
  anInvoice({ client_id: abe.id, issue_date: march(day), items: [{ description }], ...fields });
const visit = (day: number, service_type: string, fields: Partial<Row<'jobs'>> = {}) =>
  aJob({ client_id: abe.id, scheduled_date: march(day), service_type, status: 'completed', ...fields });

const shared = invoice(1, '', { total_amount: 200, invoice_number: 2001 });
// 11 April in Sydney
const paid = invoice(1, '', { status: 'paid', total_amount: 110, paid_at: '2025-04-10T15:00:00Z' });
const ahead = invoice(1, 'Billed ahead', { total_amount: 90 });
const saved = invoice(1, 'Saved ahead', { status: 'draft' });
const quote = invoice(1, 'Quote', { type: 'quote' });
const cutOff = invoice(1, '', { total_amount: 50 });
const alone = invoice(12, 'Alone', { total_amount: 75, invoice_number: 2003, client_id: zoe.id });
const bill = invoice(10, 'Bill', { status: 'processing', total_amount: 240, seasonal_plan_id: season.id });
const billed = visit(19, 'Shared 1', { invoice_id: shared.id, payment_status: 'invoiced' });

beforeAll(async () => {
  await backend.regions.AU.db.query(`update profiles set tzid = 'Australia/Sydney'`);
  await backend.insert('clients', [abe, zoe]);
  await backend.insert('seasonal_plans', [season]);
  const card = {
    merchant_id: people.owner.id,
    platform_customer_id: 'cus',
    platform_payment_method_id: 'pm',
  };
  await backend.insert('payment_authorities', [
    { ...card, client_id: abe.id, is_paused: false },
    { ...card, client_id: zoe.id, is_paused: true },
  ]);
  await backend.insert('invoices', [
    shared,
    paid,
    ahead,
    saved,
    quote,
    alone,
    bill,
    cutOff,
    invoice(11, 'Draft', { status: 'draft', total_amount: 30, client_id: null, client_name_snapshot: 'Kit' }),
    invoice(1, 'Void', { status: 'void' }),
    invoice(1, 'Next door', { user_id: people.stranger.id, client_id: null }),
  ]);
  await backend.insert('jobs', [
    visit(20, '50% off_cuts', { price: 45.5, client_id: zoe.id }),
    billed,
    visit(18, 'Shared 2', { invoice_id: shared.id, payment_status: 'failed' }),
    visit(17, 'By card', { invoice_id: paid.id, payment_status: 'paid', paid_at: paid.paid_at }),
    visit(16, 'Cash', { status: 'skipped', payment_status: 'paid', paid_at: '2025-03-16T01:00:00Z' }),
    visit(15, 'Gift', { payment_status: 'no_invoice' }),
    visit(14, 'Look', { price: 0, quote_visit_id: quote.id }),
    visit(13, 'Season', { seasonal_plan_id: season.id }),
    visit(2, 'Cut off', { invoice_id: cutOff.id }),
    visit(1, 'To come', { status: 'pending', invoice_id: ahead.id, payment_status: 'invoiced' }),
    visit(1, 'Not done', { status: 'pending', invoice_id: saved.id }),
    // Charging an invoice without a job leaves an archived job like this one.
    visit(1, 'Archived', { archived: true, invoice_id: alone.id, payment_status: 'failed' }),
  ]);
});

const TOTALS = {
  counts: { toInvoice: 3, owed: 5, paid: 2 },
  stats: { toInvoice: 125.5, owed: 365, paid: 170 },
};

test.each([
  ['all', '50% off_cuts,Shared 1,Shared 2,By card,Cash,Gift,Look,Season,Alone,Draft,Bill,Cut off,To come'],
  ['unpaid', '50% off_cuts,Draft,Cut off'],
  ['invoiced', 'Shared 1,Shared 2,Alone,Bill,To come'],
  ['paid', 'By card,Cash'],
])('the list of %s, with the same totals as the others', async (p_status, expected) => {
  const page = await ask({ p_status });
  expect(services(page).join()).toBe(expected);
  expect(page).toMatchObject({ ...TOTALS, totalCount: page.rows.length, nextCursor: null });
  expect(await countToInvoice()).toBe(TOTALS.counts.toInvoice);
});

test('the bulk review offers the same finished work to invoice, and none of it counts as owed', async () => {
  const days = { p_business_id: people.owner.id, p_first_day: march(1), p_last_day: march(31) };
  const offered = (await backend.clientFor('owner')).rpc('jobs_to_invoice', days).order('scheduled_date');
  const { data } = await offered.throwOnError();
  expect(data.map(({ service_type }) => service_type)).toEqual(['Cut off', '50% off_cuts']);
  const owed = (await backend.clientFor('owner')).from('owed').select('id');
  const ids = (await owed.throwOnError()).data.map(({ id }) => id);
  expect(new Set(ids)).toEqual(new Set([shared.id, ahead.id, alone.id]));
});

test('a row holds its whole job, client and invoice; an invoice without a job takes that shape', async () => {
  const [job, , standalone, seasonal] = (await ask({ p_status: 'invoiced' })).rows;
  expect(job).toMatchObject({ ...billed, client: abe, invoice: shared, hasActiveMandate: true });
  expect(standalone).toMatchObject({
    id: `standalone-inv-${alone.id}`,
    _invoiceId: alone.id,
    _isStandaloneInvoice: true,
    price: 75,
    scheduled_date: march(12),
    payment_status: 'invoiced',
    client: zoe,
    invoice: alone,
    hasActiveMandate: false,
  });
  expect(standalone).not.toHaveProperty('invoice_id');
  expect(seasonal).toMatchObject({
    id: `seasonal-inv-${bill.id}`,
    _isSeasonalInvoice: true,
    payment_status: 'processing',
  });
});

test.each<[Request, string]>([
  [{ p_search: 'éVANS' }, '50% off_cuts,Alone'],
  [{ p_search: 'kit' }, 'Draft'],
  [{ p_search: 'alon' }, 'Alone'],
  [{ p_search: '%' }, '50% off_cuts'],
  [{ p_search: '_' }, '50% off_cuts'],
  [{ p_search: 'INV-2003' }, 'Alone'],
  [{ p_search: '001' }, 'Shared 1,Shared 2'],
  [{ p_search: 'nv' }, ''],
  [{ p_from: march(16), p_to: march(18) }, 'Shared 2,Cash'],
  [{ p_from: '2025-04-10', p_to: '2025-04-10' }, ''],
  [{ p_from: '2025-04-11', p_to: '2025-04-11' }, 'By card'],
  [{ p_job_id: billed.id, p_limit: 1 }, 'Shared 1'],
  [{ p_job_id: 'no id' }, ''],
])('%j finds "%s"', async (request, expected) => {
  expect(services(await ask(request)).join()).toBe(expected);
});

test('the totals are those of the search and the period', async () => {
  expect(await ask({ p_search: 'abe', p_from: march(19), p_to: '2025-04-30' })).toMatchObject({
    counts: { toInvoice: 0, owed: 1, paid: 1 },
    stats: { toInvoice: 0, owed: 200, paid: 110 },
  });
});

test('the office reads what the owner reads, another business only its own, and crew nothing', async () => {
  // The app hides the sums from these members, but they work with the invoices themselves.
  await backend.regions.AU.db.query(
    `update business_members set can_see_finances = false where role = 'office'`,
  );
  expect(await ask({}, 'office')).toEqual(await ask());

  const theirs = await ask({}, 'stranger');
  expect([services(theirs), theirs.profile.id]).toEqual([['Next door'], people.stranger.id]);
  expect((await ask({ p_job_id: billed.id }, 'stranger')).rows).toEqual([]);
  for (const who of ['crew', 'switchedOff'] as const)
    await expect(ask({}, who)).rejects.toThrow('Access denied');
});

test('pages bring each row once, in the order of their keys, whatever the zone and the dates', async () => {
  await backend.regions.UK.db.query(`update profiles set tzid = 'Mars/Olympus'`);
  const jobs = Array.from({ length: 100 }, (_, n) =>
    aJob({
      status: 'completed',
      scheduled_date: n ? march(1 + (n % 2)) : null,
      completed_at: `2025-03-02T0${n % 3}:00:00.00000${n % 4}Z`,
    }),
  );
  await backend.insert('jobs', jobs, 'UK');

  const first = await ask({ p_limit: 500 }, 'owner', 'UK');
  const { date, id } = first.nextCursor!;
  const second = await ask({ p_cursor_date: date, p_cursor_id: id }, 'owner', 'UK');
  const order = [...first.rows, ...second.rows].map((row) => [row._historyDate, row._historyKey].join());
  expect([first.rows.length, new Set(order).size, second.nextCursor]).toEqual([50, 100, null]);
  expect(order).toEqual(order.toSorted().toReversed());
});

test('more work for an invoice is owed as well, once it was marked so by hand', async () => {
  const more = { bill_to_invoice_id: alone.id, client_id: zoe.id, price: 25 };
  const marked = visit(1, 'More', { ...more, payment_status: 'invoiced' });
  await backend.insert('jobs', [marked, visit(1, 'To be added', more)]);
  const owed = (await backend.clientFor('owner')).from('owed').select('id, amount').eq('client_id', zoe.id);
  const { data } = await owed.order('amount').throwOnError();
  expect(data).toEqual([
    { id: marked.id, amount: 25 },
    { id: alone.id, amount: 75 },
  ]);
});

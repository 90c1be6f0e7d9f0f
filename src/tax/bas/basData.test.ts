import 'fake-indexeddb/auto';
import { beforeEach, expect, test } from 'vitest';
import type { Fault } from '../../../local/faults';
import { enterAsAccountant, signInApp } from '../../../tests/support/app';
import { freshBackend } from '../../../tests/support/backend';
import { setBusiness } from '../../../tests/support/cards';
import { people } from '../../../tests/support/people';
import { aClient, aJob, anExpense, anInvoice } from '../../../tests/support/records';
import { whoCan } from '../../../tests/support/rights';
import { setCachedRole } from '@/core/identity';
import { fetchReportProfile, loadTaxReport } from '../loader';
import { BasUnavailableError, loadBasReport, markBasLodged, unlodgeBas } from './basData';

const backend = freshBackend();
const businessId = people.owner.id;
const sql = (text: string, values?: unknown[]) => backend.regions.AU.db.query(text, values);
const [start, end] = ['2025-07-01', '2025-09-30'];
const within = '2025-08-01T02:00:00Z';

beforeEach(async () => {
  backend.faults.reset();
  await sql('truncate bas_lodgements, invoice_refunds, expenses, jobs, invoices cascade');
  await sql(
    `update profiles set tzid = 'Australia/Sydney', country = 'AU', is_gst_registered = true,
      gst_accounting_basis = 'cash' where id = $1`,
    [businessId],
  );
  await signInApp(backend, 'owner');
  setCachedRole('admin');
});

const paid = (fields: Parameters<typeof anInvoice>[0]) =>
  anInvoice({ status: 'paid', paid_at: within, ...fields });
const done = (fields: Parameters<typeof aJob>[0]) =>
  aJob({ status: 'completed', payment_status: 'paid', paid_at: within, ...fields });
const load = (basis?: string) => loadBasReport(businessId, start, end, basis);

/** The tax that the app's other reports show for the same days. */
async function reportedTax() {
  const profile = await fetchReportProfile(businessId);
  const days = { startKey: start, endKey: end };
  const report = await loadTaxReport({ businessId, profile, ...days, includeCrew: false });
  return {
    '1A': report!.income.stats.gst,
    '1B': report!.expenseStats.gstPaid,
    G1: report!.income.stats.gross,
  };
}

async function addMixedQuarter() {
  const client = aClient({ name: 'Ada Fern' });
  const invoices = [
    paid({ client_id: client.id, invoice_number: 1, total_amount: 110, gst_amount: 10, stripe_fee: 5 }),
    // Bills two visits, but counts once
    paid({ invoice_number: 2, total_amount: 33.11, gst_amount: 3.01 }),
    paid({ invoice_number: 3, total_amount: 80, gst_free: true }),
    paid({ invoice_number: 4, total_amount: 220, gst_amount: 20, status: 'refunded', refunded_at: within }),
    paid({ invoice_number: 5, total_amount: 55, gst_amount: 5, status: 'disputed' }),
    paid({ invoice_number: 6, total_amount: 70, gst_amount: 7, paid_at: '2025-06-30T13:59:59Z' }),
    paid({ invoice_number: 7, total_amount: 70, gst_amount: 7, paid_at: '2025-09-30T14:00:00Z' }),
    anInvoice({ invoice_number: 8, total_amount: 900, gst_amount: 81.82 }),
    paid({ invoice_number: 9, type: 'quote', total_amount: 900, gst_amount: 81.82 }),
  ];
  const refund = { user_id: businessId, status: 'succeeded', refunded_at: within } as const;
  await backend.insert('clients', [client]);
  await backend.insert('invoices', invoices);
  await backend.insert('jobs', [
    done({ invoice_id: invoices[1]!.id }),
    // Paid before the work
    done({ invoice_id: invoices[1]!.id, status: 'pending' }),
    done({ price: 55, status: 'skipped' }),
    done({ price: 10.01, paid_at: null, completed_at: within }),
    done({ price: 40, payment_status: 'no_invoice' }),
    done({ price: 40, payment_status: 'refunded' }),
  ]);
  await backend.insert('invoice_refunds', [
    { ...refund, invoice_id: invoices[0]!.id, amount: 22, fee_reversal: 1 },
    { ...refund, invoice_id: invoices[3]!.id, amount: 100 },
    { ...refund, invoice_id: invoices[4]!.id, amount: 55, status: 'failed' },
  ]);
  const bought = (fields: Parameters<typeof anExpense>[0]) =>
    anExpense({ date_incurred: '2025-08-02', ...fields });
  await backend.insert('expenses', [
    bought({ amount: 33, gst_amount: 3 }),
    bought({ amount: 1100, gst_amount: 100, is_capital: true }),
    bought({ amount: 12, gst_code: 'gst_free', gst_amount: null }),
    bought({ amount: 500, gst_code: 'excluded', gst_amount: null }),
    bought({ amount: 10, gst_code: null, gst_amount: null }),
    bought({ amount: null, gst_amount: null }),
    bought({ amount: 77, needs_review: true }),
    bought({ amount: 66, date_incurred: '2025-10-01' }),
  ]);
  return { invoices };
}

test('a quarter has the tax of the other reports, and its sales and purchases add up to the figures', async () => {
  await addMixedQuarter();
  const report = await load();
  expect(report.labels).toMatchObject(await reportedTax());
  expect(Object.entries(report.labels)).toEqual([
    // 498.11 by invoice and 65.01 in cash, less 242 refunded
    ['G1', 321.12],
    ['1A', 21.92],
    ['1B', 103.91],
    ['net', -81.99],
    ['G2', 0],
    ['G3', 80],
    ['G10', 1100],
    ['G11', 55],
  ]);
  expect(report.labels_whole).toEqual({
    G1: 321,
    '1A': 21,
    '1B': 103,
    net: -82,
    G2: 0,
    G3: 80,
    G10: 1100,
    G11: 55,
  });
  const sum = (amounts: (number | null)[]) =>
    Number(amounts.reduce<number>((a, b) => a + (b ?? 0), 0).toFixed(2));
  expect(sum(report.sales.map(({ total }) => total))).toBe(321.12);
  expect(sum(report.sales.map(({ gst }) => gst))).toBe(21.92);
  expect(sum(report.sales.map(({ fee }) => fee))).toBe(4);
  expect(sum(report.purchases.map(({ amount }) => amount))).toBe(1155);
  expect(report.sales.find(({ reference }) => reference === 'INV-1')).toMatchObject({
    kind: 'invoice',
    date: '2025-08-01',
    client: 'Ada Fern',
    fee: 5,
  });
  expect(report.components).toEqual({
    invoice_count: 5,
    cash_job_count: 2,
    refund_count: 3,
    purchases_count: 5,
    processing_fees: 4,
  });
  expect(report.warnings).toEqual([
    { code: 'estimated_job_gst', count: 2, amount: 5.91 },
    { code: 'refunded_jobs_without_invoice', count: 1 },
    { code: 'refunds_needing_review', count: 1 },
    { code: 'expenses_missing_amount', count: 1 },
    { code: 'expenses_held_for_review', count: 1 },
  ]);
});

test('cash has the tax of the day on which it was taken, whatever the business and its client do later', async () => {
  const [taxed, free] = [aClient(), aClient({ gst_free: true })];
  await backend.insert('clients', [taxed, free]);
  const take = async (price: number, isRegistered: boolean, { id } = taxed) => {
    await setBusiness(backend, { is_gst_registered: isRegistered, invoice_setup_complete: true });
    await backend.insert('jobs', [done({ price, client_id: id })]);
  };
  await take(70, false);
  await take(110, true);
  await take(40, true, free);
  await sql('update clients set gst_free = not gst_free');
  const report = await load();
  expect(report.labels).toMatchObject({ G1: 220, '1A': 10, G3: 40 });
  expect(report.sales.map(({ estimated_gst }) => estimated_gst)).toEqual([false, false, false]);
  expect(report.warnings).toEqual([{ code: 'zero_gst_sales', count: 1, amount: 70 }]);

  await setBusiness(backend, { is_gst_registered: false, invoice_setup_complete: false });
  expect(await load()).toMatchObject({ labels: { '1A': 10 }, business: { registered: true } });
  expect(await reportedTax()).toMatchObject({ '1A': 10, G1: 220 });
});

test('on the accrual basis a sale counts by its invoice, paid or not', async () => {
  await backend.insert('invoices', [
    anInvoice({ total_amount: 110, gst_amount: 10, issue_date: start, stripe_fee: 4, invoice_number: 1 }),
    paid({ total_amount: 220, gst_amount: 20, issue_date: '2025-06-30', invoice_number: 2 }),
    anInvoice({ total_amount: 330, gst_amount: 30, issue_date: end, status: 'draft', invoice_number: 3 }),
  ]);
  const accrual = await load('accrual');
  expect(accrual.period.basis).toBe('accrual');
  expect(accrual.labels).toMatchObject({ G1: 110, '1A': 10 });
  expect(accrual.components.processing_fees).toBe(0);
  expect((await load()).labels).toMatchObject({ G1: 220, '1A': 20 });
});

test.each(['cash', 'accrual'])('a refund counts in the quarter in which it was made: %s', async (basis) => {
  const invoice = paid({ total_amount: 110, gst_amount: 10, issue_date: '2025-08-01' });
  await backend.insert('invoices', [invoice]);
  await backend.insert('invoice_refunds', [
    {
      user_id: businessId,
      invoice_id: invoice.id,
      amount: 22,
      refunded_at: '2025-10-05T00:00:00Z',
      status: 'succeeded',
    },
  ]);
  expect((await load(basis)).labels).toMatchObject({ G1: 110, '1A': 10 });
  const next = await loadBasReport(businessId, '2025-10-01', '2025-12-31', basis);
  expect(next.labels).toMatchObject({ G1: -22, '1A': -2, net: -2 });
});

test.each([
  ['no tax', { total_amount: 50 }, { code: 'zero_gst_sales', count: 1, amount: 50 }],
  ['marked as tax-free', { total_amount: 50, gst_free: true }, undefined],
  ['an eleventh', { total_amount: 99.99, gst_amount: 9.09 }, undefined],
  ['another rate', { total_amount: 105, gst_amount: 5 }, { code: 'gst_not_standard_share', count: 1 }],
  [
    'a card fee on top',
    { total_amount: 115.5, net_amount: 110, gst_amount: 10, fees_passed: true },
    { code: 'surcharge_without_gst', count: 1, amount: 0.5 },
  ],
  ['paid nobody knows when', { paid_at: null, gst_amount: 10 }, { code: 'undated_receipts', count: 1 }],
] as const)('what to check of an invoice: %s', async (_case, fields, warning) => {
  await backend.insert('invoices', [paid(fields)]);
  expect((await load()).warnings).toEqual(warning ? [warning] : []);
});

test('a period can still be open, and a business needn’t be registered', async () => {
  await sql('update profiles set is_gst_registered = false where id = $1', [businessId]);
  await backend.insert('jobs', [done({ price: 55 })]);
  await backend.insert('expenses', [anExpense({ date_incurred: start })]);
  const report = await loadBasReport(businessId, start, '2100-09-30');
  expect(report.labels).toMatchObject({ G1: 55, '1A': 0, '1B': 0, G11: 66 });
  expect(report.warnings).toEqual([{ code: 'not_registered' }, { code: 'period_open', ends: '2100-09-30' }]);
});

test.each([
  ['cash', 'paid', 10, 110],
  ['accrual', 'paid', 10, 110],
  ['cash', 'sent', 0, 0],
  ['accrual', 'sent', 10, 0],
] as const)(
  'who gave the registration up still has the last return: %s, with an invoice that is %s',
  async (basis, status, tax, received) => {
    const paid_at = status === 'paid' ? within : null;
    const amounts = { total_amount: 110, gst_amount: 10 };
    await backend.insert('invoices', [anInvoice({ ...amounts, status, paid_at, issue_date: start })]);
    await backend.insert('expenses', [anExpense({ date_incurred: start })]);
    await sql('update profiles set is_gst_registered = false where id = $1', [businessId]);
    const report = await load(basis);
    expect(report.labels).toMatchObject({ '1A': tax, '1B': 6, net: tax - 6 });
    expect(report.business.registered).toBe(true);
    expect(await reportedTax()).toEqual({ '1A': received && 10, '1B': 6, G1: received });
  },
);

test('a period stays on the basis on which it was lodged', async () => {
  await markBasLodged(businessId, start, end, 'cash');
  await sql(`update profiles set gst_accounting_basis = 'accrual' where id = $1`, [businessId]);
  expect(await load()).toMatchObject({ period: { basis: 'cash' }, lodgement: { lodged_by_kind: 'owner' } });
  expect((await loadBasReport(businessId, '2025-10-01', '2025-12-31')).period.basis).toBe('accrual');
});

test('a lodged period keeps its figures, and tells what changed since', async () => {
  await backend.insert('expenses', [anExpense({ date_incurred: start })]);
  await markBasLodged(businessId, start, end, 'cash');
  await backend.insert('expenses', [anExpense({ date_incurred: end, amount: 110, gst_amount: 10 })]);
  await markBasLodged(businessId, start, end, 'cash', 'Sent again after a lost answer');

  const { lodgement, since_lodgement } = await load();
  expect(lodgement).toMatchObject({ lodged_by_kind: 'owner', note: null });
  expect(Object.entries(since_lodgement!).filter(([, change]) => change)).toEqual([
    ['1B', 10],
    ['net', -10],
    ['G11', 110],
  ]);
  expect((await load('accrual')).lodgement).toBeNull();
  expect((await loadBasReport(businessId, start, '2025-07-31')).lodgement).toBeNull();

  await unlodgeBas(businessId, lodgement!.id);
  expect(await load()).toMatchObject({ lodgement: null, since_lodgement: null });
  await signInApp(backend, 'office');
  await markBasLodged(businessId, start, end, 'cash');
  expect((await load()).lodgement!.lodged_by_kind).toBe('office');
  expect((await sql('select from bas_lodgements')).rowCount).toBe(2);
});

test('an accountant whom the owner has invited takes back the mark of an accountant, and no other', async () => {
  await markBasLodged(businessId, start, end, 'accrual');
  const byOwner = (await load('accrual')).lodgement!;
  await enterAsAccountant(backend, businessId);
  await expect(unlodgeBas(businessId, byOwner.id)).rejects.toThrow('Access denied');
  await markBasLodged(businessId, start, end, 'cash');
  const { lodgement } = await load('cash');
  expect(lodgement).toMatchObject({ lodged_by_kind: 'accountant' });
  await unlodgeBas(businessId, lodgement!.id);
  expect((await load('cash')).lodgement).toBeNull();
  await expect(loadBasReport(people.stranger.id, start, end)).rejects.toThrow('Access denied');
});

test('only who may see the finances reads or lodges a statement', async () => {
  const { db } = backend.regions.AU;
  const days = `'${businessId}', '${start}', '${end}'`;
  const calls = [`bas_report(${days})`, `bas_mark_lodged(${days})`, `bas_unlodge('${businessId}', null)`];
  const able = async () => Promise.all(calls.map((call) => whoCan(db, `select from ${call}`)));
  expect(await able()).toEqual(['owner office', 'owner office', 'owner office']);
  await sql(`update business_members set can_see_finances = false where role = 'office'`);
  expect(await able()).toEqual(['owner', 'owner', 'owner']);
  await sql(`update business_members set can_see_finances = null where role = 'office'`);
});

test.each([
  ['what the backend refuses', { status: 400, body: { code: 'P0001', message: 'Not today' } }, 'Not today'],
  ['a later version', { status: 200, body: { version: 2, labels: {}, warnings: [] } }, 'bas_unavailable'],
  ['no figures', { status: 200, body: { version: 1, labels: null, warnings: [] } }, 'bas_unavailable'],
  ['no answer', 'cut', 'bas_unavailable'],
] satisfies [string, Fault, string][])('a report that can’t be shown: %s', async (_case, fault, message) => {
  backend.faults.next({ path: '/rest/v1/rpc/bas_report' }, fault, { times: Infinity });
  const failure = await load().catch((error: unknown) => error);
  expect(failure).toBeInstanceOf(BasUnavailableError);
  expect(failure).toMatchObject({ message });
});

import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { signInApp } from '../../tests/support/app';
import { freshBackend } from '../../tests/support/backend';
import { people } from '../../tests/support/people';
import { aClient, aJob, anExpense, anInvoice } from '../../tests/support/records';
import { setCachedRole } from '@/core/identity';
import { fetchReportProfile, loadTaxReport, type ReportRequest } from './loader';

const backend = freshBackend();
const businessId = people.owner.id;
const sql = (text: string, values?: unknown[]) => backend.regions.AU.db.query(text, values);

beforeEach(async () => {
  backend.faults.reset();
  await sql(`truncate invoice_refunds, expenses, time_entries, jobs, invoices cascade`);
  await sql(
    `update profiles set tzid = 'Australia/Sydney', country = 'AU', is_gst_registered = true where id = $1`,
    [businessId],
  );
  // A new sign-in forgets that the table of refunds was missing.
  await signInApp(backend, 'owner');
  setCachedRole('admin');
});

const load = async (request: Partial<ReportRequest> = {}) =>
  loadTaxReport({
    businessId,
    profile: await fetchReportProfile(businessId),
    startKey: '2025-07-01',
    endKey: '2026-06-30',
    includeCrew: false,
    ...request,
  });

const done = (fields: Parameters<typeof aJob>[0] = {}) =>
  aJob({ status: 'completed', payment_status: 'paid', ...fields });

test('what a report reads of the business', async () => {
  await sql('update profiles set custom_tax_rate = 12 where id = $1', [businessId]);
  expect(await fetchReportProfile(businessId)).toMatchObject({
    isRegistered: true,
    country: 'AU',
    customTaxRate: 12,
    tzid: 'Australia/Sydney',
    cfg: { taxRate: 0.12, taxLabel: 'GST' },
  });
  await sql('update profiles set custom_tax_rate = null where id = $1', [businessId]);
  await expect(fetchReportProfile(people.stranger.id)).rejects.toThrow('profile_unavailable');
});

test('a year begins and ends with the business’s days, and counts by when money came', async () => {
  const jobs = [
    { service_type: 'early', paid_at: '2025-06-30T13:59:59.9999Z' },
    { service_type: 'first', paid_at: '2025-06-30T14:00:00Z', completed_at: '2025-06-01T00:00:00Z' },
    { service_type: 'last', completed_at: '2026-06-30T13:59:59.9999Z' },
    { service_type: 'late', completed_at: '2026-06-30T14:00:00Z' },
    { service_type: 'archived', completed_at: '2026-01-01T00:00:00Z', archived: true },
  ];
  await backend.insert('jobs', jobs.map(done));
  await backend.insert('expenses', [
    anExpense({ date_incurred: '2025-06-30' }),
    anExpense({ date_incurred: '2026-06-30', amount: 11, gst_amount: 1 }),
  ]);
  const report = await load();
  const names = report!.income.jobRows.map(({ service_type }) => service_type);
  expect(new Set(names)).toEqual(new Set(['first', 'last']));
  expect(report!.expenseStats).toMatchObject({ totalExGst: 10, gstPaid: 1 });
  expect((await load({ startKey: null, endKey: null }))!.income.jobRows).toHaveLength(4);
});

test('an invoice counts through its jobs, else by itself', async () => {
  const client = aClient({ name: 'Ada Fern' });
  const paid = { status: 'paid' as const, client_id: client.id, paid_at: '2025-08-01T00:00:00Z' };
  const [billed, earlier, prepaid, alone] = [1, 2, 3, 4].map((number) =>
    anInvoice({ ...paid, invoice_number: number, total_amount: number * 110, gst_amount: number * 10 }),
  );
  const jobs = [
    done({ invoice_id: billed!.id, client_id: client.id, paid_at: paid.paid_at }),
    done({ invoice_id: billed!.id, client_id: client.id, paid_at: paid.paid_at }),
    done({ invoice_id: earlier!.id, paid_at: '2025-06-01T00:00:00Z' }),
    done({ invoice_id: prepaid!.id, payment_status: 'prepaid', completed_at: paid.paid_at }),
  ];
  await backend.insert('clients', [client]);
  await backend.insert('invoices', [billed!, earlier!, prepaid!, alone!]);
  await backend.insert('jobs', jobs);

  const { income } = (await load())!;
  expect(income.virtualRows.map(({ price, client: of }) => [price, of])).toEqual([
    [330, { id: client.id, name: 'Ada Fern', pass_fees: null }],
    [440, { id: client.id, name: 'Ada Fern', pass_fees: null }],
  ]);
  expect(income.stats).toMatchObject({ gross: 880, gst: 80, count: 4 });
});

test('a refund lowers the period in which it was made, also what no record itemises', async () => {
  const refunded = { status: 'refunded' as const, total_amount: 110, gst_amount: 10 };
  const [itemised, partly] = [1, 2].map((number) =>
    anInvoice({
      ...refunded,
      invoice_number: number,
      paid_at: '2025-05-01T00:00:00Z',
      refunded_at: '2025-08-01T00:00:00Z',
    }),
  );
  await backend.insert('invoices', [itemised!, partly!]);
  const record = (invoice_id: string, amount: number, refunded_at: string, fee_reversal = 0) => ({
    user_id: businessId,
    invoice_id,
    amount,
    fee_reversal,
    refunded_at,
    status: 'succeeded' as const,
  });
  await backend.insert('invoice_refunds', [
    // The first part was refunded in the financial year before.
    record(itemised!.id, 55, '2025-06-01T00:00:00Z'),
    record(itemised!.id, 55, '2025-08-01T00:00:00Z', 1),
    record(partly!.id, 40, '2025-07-20T00:00:00Z'),
  ]);
  const { income } = (await load())!;
  expect(income.virtualRows.map(({ price }) => price)).toEqual([-40, -55, -70]);
  expect(income.stats).toMatchObject({ gross: -165, gst: -15, totalFees: -1, refundCount: 3 });
});

test('a backend without refunds is asked for them once in five minutes', async () => {
  const ledger = { path: '/rest/v1/invoice_refunds' };
  const missing = {
    code: 'PGRST205',
    message: "Could not find the table 'public.invoice_refunds' in the schema cache",
  };
  backend.faults.next(ledger, { status: 404, body: missing }, { times: Infinity });
  await backend.insert('jobs', [
    done({ payment_status: 'no_invoice', price: 20, completed_at: '2025-08-01T00:00:00Z' }),
  ]);
  const profile = await fetchReportProfile(businessId);

  const first = await load({ profile });
  expect(first).toMatchObject({ ledgerUnavailable: true, periodHasRefunds: false });
  expect(first!.income.stats.gross).toBe(20);

  await backend.insert('invoices', [
    anInvoice({ status: 'paid', paid_at: '2025-08-01T00:00:00Z', refund_type: 'partial' }),
  ]);
  expect(await load({ profile })).toMatchObject({ ledgerUnavailable: true, periodHasRefunds: true });
  expect(backend.faults.requests(ledger)).toHaveLength(1);

  vi.setSystemTime(Date.now() + 5 * 60_000);
  await load({ profile });
  vi.useRealTimers();
  expect(backend.faults.requests(ledger)).toHaveLength(2);
});

test('a year of a large business is read whole, and in its order', async () => {
  await sql(
    `insert into jobs (user_id, service_type, price, status, payment_status, completed_at, paid_at)
     select $1, n, 1, 'completed', 'paid', day, day
     from generate_series(1, 11000) n, lateral (select timestamptz '2025-08-01' + n * interval '1 minute' as day) paid`,
    [businessId],
  );
  const { income } = (await load())!;
  expect(income.stats.gross).toBe(11_000);
  expect(income.jobRows.map((row) => Number(row.service_type))).toEqual(
    Array.from({ length: 11_000 }, (_, index) => index + 1),
  );
});

test('a load that a newer one has replaced gives nothing, and doesn’t fail either', async () => {
  let isCurrent = true;
  const expenses = backend.faults.next({ path: '/rest/v1/expenses' }, 'stall');
  const loading = load({ isCurrent: () => isCurrent });
  await expect.poll(() => backend.faults.requests({ path: '/rest/v1/expenses' }).length).toBe(1);
  isCurrent = false;
  expenses.release();
  expect(await loading).toBeNull();

  backend.faults.next({ path: '/rest/v1/expenses' }, { status: 500 });
  expect(await load({ isCurrent: () => false })).toBeNull();
  backend.faults.next({ path: '/rest/v1/expenses' }, { status: 500 });
  await expect(load()).rejects.toMatchObject({ status: 500 });
});

test('the crew’s pay is estimated from its own hours, and a report stands without it', async () => {
  await sql('update business_members set hourly_rate = 30 where user_id = $1', [people.crew.id]);
  const shift = (user_id: string, day: string) => ({
    business_id: businessId,
    user_id,
    scheduled_date: day,
    clock_in: `${day}T00:00:00Z`,
    clock_out: `${day}T02:00:00Z`,
  });
  await backend.insert('time_entries', [
    shift(people.crew.id, '2025-07-01'),
    shift(people.crew.id, '2025-06-30'),
    shift(people.owner.id, '2025-07-01'),
  ]);
  const helped = done({
    assigned_to: people.owner.id,
    helper_id: people.crew.id,
    scheduled_date: '2025-07-02',
    started_at: '2025-07-02T00:00:00Z',
    completed_at: '2025-07-02T01:00:00Z',
  });
  await backend.insert('jobs', [helped]);
  expect(await load({ includeCrew: true })).toMatchObject({
    crewUnavailable: false,
    crew: { total: 90, members: [{ userId: people.crew.id, hours: 3 }] },
  });
  // A job planned for June, and done during the shift of 1 July
  const leftOver = {
    scheduled_date: '2025-06-29',
    started_at: '2025-07-01T00:30Z',
    completed_at: '2025-07-01T01:30Z',
  };
  await backend.insert('jobs', [done({ assigned_to: people.crew.id, ...leftOver })]);
  expect(await load({ includeCrew: true, startKey: '2025-06-01', endKey: '2025-06-30' })).toMatchObject({
    crew: { total: 60, members: [{ hours: 2 }] },
  });

  backend.faults.next({ path: '/rest/v1/time_entries' }, { status: 500 });
  expect(await load({ includeCrew: true })).toMatchObject({ crewUnavailable: true, crew: null });
  expect(await load()).toMatchObject({ crewUnavailable: false, crew: null });
});

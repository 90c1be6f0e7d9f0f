import { randomUUID } from 'node:crypto';
import { act, cleanup, renderHook, waitFor } from '@testing-library/react';
import { afterEach, beforeAll, expect, test } from 'vitest';
import type { Row } from '../../../local/rows.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { longList } from '../../../tests/support/longList.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { aClient, aContract, aJob, anInvoice, aSeasonalPlan } from '../../../tests/support/records.ts';
import { getClient } from '@/core/backend/state';
import { useDayClosureData } from './useDayClosureData';

const backend = freshBackend();
freshPhone(backend);
afterEach(cleanup);

const ada = aClient({ email: 'ada@clients.example' });
const invoice = anInvoice({ client_id: ada.id, due_date: '2026-12-17' });
const draft = anInvoice({ client_id: ada.id, status: 'draft' });
const quote = anInvoice({ client_id: ada.id, type: 'quote', due_date: '2026-12-01' });
const season = aSeasonalPlan({ client_id: ada.id });
const calledOff = aSeasonalPlan({ client_id: ada.id });
const withdrawal = aContract({
  client_id: ada.id,
  seasonal_plan_id: calledOff.id,
  status: 'cancelled',
  cancelled_by: 'client',
});

type JobCase = [name: string, scheduled_date: string, fields?: Partial<Row<'jobs'>>];

const DONE: JobCase[] = [
  ['today', '2026-12-17'],
  ['30 days, today included', '2026-11-18', { payment_status: 'failed' }],
  ['31 days', '2026-11-17'],
  ['a year', '2025-12-18'],
  ['on a draft that was never sent', '2025-12-19', { invoice_id: draft.id }],
  ['more than a year', '2025-12-17'],
  ['done ahead', '2026-12-18'],
  ['free', '2026-12-17', { price: 0 }],
  ['invoiced', '2026-12-17', { invoice_id: invoice.id, payment_status: 'invoiced' }],
  ['marked as owed', '2026-12-17', { payment_status: 'invoiced' }],
  ['billed with another', '2026-12-17', { bill_to_invoice_id: invoice.id }],
  ['paid ahead', '2026-12-17', { payment_status: 'prepaid' }],
  ['needs no invoice', '2026-12-17', { payment_status: 'no_invoice' }],
  ['of a season', '2026-12-17', { seasonal_plan_id: season.id }],
  ['archived', '2026-12-17', { archived: true }],
];

const INVOICES: [name: string, fields: Partial<Row<'invoices'>>][] = [
  ['overdue', { due_date: '2026-12-16' }],
  ['due today', { due_date: '2026-12-17' }],
  ['settling', { due_date: '2026-12-01', processing_at: '2026-12-02T00:00:00Z' }],
  [
    'of a season whose contract was cancelled in time',
    { due_date: '2026-12-01', seasonal_plan_id: calledOff.id },
  ],
];

beforeAll(async () => {
  await backend.insert('clients', [ada]);
  await backend.insert('seasonal_plans', [season, calledOff]);
  await backend.insert('contracts', [withdrawal]);
  await backend.insert('invoices', [
    invoice,
    draft,
    quote,
    ...INVOICES.map(([invoice_note, fields]) => anInvoice({ client_id: ada.id, invoice_note, ...fields })),
  ]);
  await backend.insert('jobs', [
    ...DONE.map(([service_type, scheduled_date, fields]) =>
      aJob({ client_id: ada.id, status: 'completed', service_type, scheduled_date, ...fields }),
    ),
    aJob({ status: 'washed_out', scheduled_date: '2026-12-17' }),
    aJob({ status: 'skipped', scheduled_date: '2026-12-16' }),
    aJob({ status: 'washed_out', scheduled_date: '2027-01-05' }),
    aJob({ client_id: ada.id, scheduled_date: '2027-01-06', service_type: 'Next' }),
  ]);
});

type Options = Parameters<typeof useDayClosureData>[0];

async function open(options: Partial<Options> = {}) {
  const drawn: boolean[] = [];
  const { result, rerender } = renderHook(
    (props: Options) => {
      const data = useDayClosureData(props);
      drawn.push(data.loading);
      return data;
    },
    { initialProps: { visible: true, viewingDate: '2026-12-17', ...options } },
  );
  const loaded = () => waitFor(() => expect(result.current.loading).toBe(false));
  await loaded();
  const show = (next: Options) => rerender({ viewingDate: '2026-12-17', ...next });
  return { result, drawn, loaded, show };
}

test.each([
  [30, ['30 days, today included', 'today']],
  [365, ['a year', 'on a draft that was never sent', '31 days', '30 days, today included', 'today']],
])('of %i days, only work that can be billed is to invoice', async (uninvoicedWindowDays, expected) => {
  const { result } = await open({ uninvoicedWindowDays });
  const { uninvoicedJobs, overdueInvoices, skippedCount, failed } = result.current;
  expect(uninvoicedJobs.map(({ service_type }) => service_type)).toEqual(expected);
  expect(uninvoicedJobs[0]).toMatchObject({ clientId: ada.id, clients: { name: 'Ada Fern' } });
  expect(overdueInvoices.map(({ due_date }) => due_date)).toEqual(['2026-12-16']);
  expect([skippedCount, failed]).toEqual([1, false]);
});

test('thousands to invoice, or overdue, come oldest first too', async () => {
  for (const list of ['jobs_to_invoice', 'overdue_invoices'])
    backend.faults.next({ path: `/rest/v1/rpc/${list}` }, longList);
  const days = ['2027-03-01', '2027-03-02', '2027-03-03'];
  const ids = ['f', '8', '0'].map((digit) => digit.repeat(8) + randomUUID().slice(8));
  await backend.insert(
    'jobs',
    days.map((scheduled_date, i) =>
      aJob({ id: ids[i], client_id: ada.id, status: 'completed', scheduled_date }),
    ),
  );
  await backend.insert(
    'invoices',
    days.map((due_date, i) => anInvoice({ id: ids[i], client_id: ada.id, due_date })),
  );
  const { uninvoicedJobs, overdueInvoices } = (await open({ viewingDate: '2027-03-04' })).result.current;
  expect(uninvoicedJobs.map(({ scheduled_date }) => scheduled_date)).toEqual(days);
  expect(overdueInvoices.map(({ due_date }) => due_date).slice(-3)).toEqual(days);
});

test.each([
  ['2026-12-29', null],
  ['2026-12-30', '2027-01-06'],
])('the next run after %s is at most a week ahead, and not a day that was washed out', async (day, next) => {
  const { result } = await open({ viewingDate: day });
  expect(result.current.nextRunDate).toBe(next);
  expect(result.current.nextRunJobs.map(({ clients }) => clients?.email)).toEqual(next ? [ada.email] : []);
});

test('what was sent since the last showing never passes for the new list', async () => {
  const { result, drawn, loaded, show } = await open();
  act(() => result.current.setUninvoicedJobs(([first]) => [first!]));
  show({ visible: false });
  expect([result.current.loading, result.current.uninvoicedJobs.length]).toEqual([false, 1]);
  drawn.length = 0;
  show({ visible: true });
  expect(drawn).not.toContain(false);
  await loaded();
  expect(result.current.uninvoicedJobs).toHaveLength(2);
});

test('a load that the next one has overtaken changes nothing', async () => {
  const { result, loaded, show } = await open();
  const jobs = { path: '/rest/v1/jobs' };
  const late = backend.faults.next(jobs, 'late-answer', { times: 3 });
  show({ visible: true, viewingDate: '2026-12-16' });
  await waitFor(() => expect(backend.faults.requests(jobs).length).toBeGreaterThan(6));
  show({ visible: true, viewingDate: '2026-12-17' });
  await loaded();
  late.release();
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(result.current).toMatchObject({ skippedCount: 1, loading: false });
  expect(result.current.uninvoicedJobs).toHaveLength(2);
});

test.each(['jobs', 'rpc/jobs_to_invoice', 'rpc/overdue_invoices', 'profiles'])(
  'without the %s it says so, until it is tried again',
  async (table) => {
    backend.faults.next({ path: `/rest/v1/${table}` }, { status: 400, body: { code: 'XX000' } });
    const { result, loaded } = await open();
    expect(result.current.failed).toBe(true);
    act(() => result.current.reload());
    expect(result.current.loading).toBe(true);
    await loaded();
    expect(result.current.failed).toBe(false);
    expect(result.current.uninvoicedJobs).toHaveLength(2);
  },
);

test('without a signal, what was loaded stays until the next showing', async () => {
  const { result, loaded, show } = await open({ viewingDate: '2026-12-30' });
  const before = result.current;
  expect([before.uninvoicedJobs.length, before.nextRunJobs.length]).toEqual([2, 1]);
  backend.faults.next({ path: /rest/ }, 'cut', { times: Infinity });
  act(() => result.current.reload());
  await loaded();
  const { uninvoicedJobs, nextRunJobs, nextRunDate, skippedCount } = before;
  expect(result.current).toMatchObject({
    uninvoicedJobs,
    nextRunJobs,
    nextRunDate,
    skippedCount,
    failed: true,
  });
  show({ visible: true, viewingDate: '2026-12-17' });
  await loaded();
  expect(result.current).toMatchObject({ uninvoicedJobs: [], nextRunDate: null, failed: true });
});

test('a payment whose mark is still being sent counts', async () => {
  const before = await open();
  const { id } = before.result.current.uninvoicedJobs.at(-1)!;
  const mark = { path: '/rest/v1/rpc/mark_job_paid_no_invoice' };
  const slow = backend.faults.next(mark, 'stall');
  const marking = getClient().rpc('mark_job_paid_no_invoice', { p_job_id: id }).then();
  await waitFor(() => expect(backend.faults.requests(mark)).toHaveLength(1));
  const opened = open();
  slow.release();
  await marking;
  const { result } = await opened;
  expect(result.current.uninvoicedJobs.map((job) => job.id)).not.toContain(id);
});

test('answers that change nothing of the day are not waited for, however long they take', async () => {
  const slow = [
    'road-distances',
    'mileage-distances',
    'help-assistant',
    'extract-receipt',
    'reconcile-statement',
  ];
  const asked = { path: new RegExp(slow.join('|')) }; // only these functions, as the app may also send its log
  const stalled = backend.faults.next(asked, 'stall', { times: slow.length });
  const asking = slow.map((name) => getClient().functions.invoke(name, { body: {} }));
  await waitFor(() => expect(backend.faults.requests(asked)).toHaveLength(slow.length));
  await open();
  stalled.release();
  await Promise.all(asking);
});

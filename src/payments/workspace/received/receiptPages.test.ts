import { beforeEach, expect, test } from 'vitest';
import { freshBackend } from '../../../../tests/support/backend.ts';
import { freshPhone } from '../../../../tests/support/freshPhone.ts';
import { people } from '../../../../tests/support/people.ts';
import { aClient, aJob, anInvoice } from '../../../../tests/support/records.ts';
import type { Row } from '@/core/database';
import { loadPaymentReceiptPage, type PaymentReceiptPage } from './receiptPages';

const backend = freshBackend();
freshPhone(backend);
beforeEach(async () => {
  await backend.regions.AU.db.query('truncate jobs, invoices, clients cascade');
  await backend.insert('clients', [ada]);
});

const ada = aClient({ name: 'Ada' });
const at = (minute: number) => new Date(Date.UTC(2026, 0, 1, 0, minute)).toISOString();
const invoice = (fields: Partial<Row<'invoices'>>) =>
  anInvoice({ client_id: ada.id, status: 'paid', ...fields });
const job = (fields: Partial<Row<'jobs'>>) =>
  aJob({ client_id: ada.id, status: 'completed', payment_status: 'paid', price: 40, ...fields });
const load = (previous?: PaymentReceiptPage) => loadPaymentReceiptPage(people.owner.id, previous);

test('lists each payment once, with its refund and its client’s present name', async () => {
  const billed = invoice({ paid_at: at(9), client_name_snapshot: 'Old name', total_amount: 1 });
  await backend.insert('invoices', [
    billed,
    invoice({ status: 'processing', paid_at: at(8), total_amount: 3 }),
    invoice({
      status: 'disputed',
      created_at: at(6),
      total_amount: 5,
      client_id: null,
      client_name_snapshot: 'Gone',
    }),
    invoice({ status: 'processing' }),
    invoice({ status: 'sent' }),
  ]);
  await backend.insert('jobs', [
    job({ paid_at: at(8), price: 2 }),
    job({ payment_status: 'refunded', paid_at: at(7), price: 4 }),
    job({ completed_at: at(5), price: 6 }),
    job({ payment_status: 'refunded', completed_at: at(5) }),
    job({ paid_at: at(9), invoice_id: billed.id }),
    job({ payment_status: 'no_invoice', completed_at: at(4), bill_to_invoice_id: billed.id }),
    job({ paid_at: at(4), bill_to_invoice_id: billed.id, price: 7 }),
  ]);
  backend.faults.reset();

  const { rows, hasMore } = await load();
  expect(rows.map(({ amount, clientName, refundState }) => [amount, clientName, refundState])).toEqual([
    [1, 'Ada', null],
    [2, 'Ada', null],
    [3, 'Ada', 'pending'],
    [4, 'Ada', 'refunded'],
    [5, 'Gone', 'disputed'],
    [6, 'Ada', null],
    [7, 'Ada', null],
  ]);
  expect(hasMore).toBe(false);
  expect(backend.faults.requests({ path: /^\/rest/ })).toHaveLength(4);
});

test('pages skip and repeat nothing, also among payments of one moment and after a failed read', async () => {
  const moment = '2026-01-01T00:30:00.123456+00:00';
  await backend.insert(
    'invoices',
    Array.from({ length: 70 }, () => invoice({ paid_at: moment })),
  );
  await backend.insert(
    'jobs',
    Array.from({ length: 60 }, (_, minute) => job({ paid_at: at(minute) })),
  );

  const first = await load();
  const outage = backend.faults.next(
    { path: '/rest/v1/invoices' },
    { status: 500, body: {} },
    { times: Infinity },
  );
  await expect(load(first)).rejects.toThrow();
  outage.release();
  const second = await load(first);
  const third = await load(second);

  const pages = [first, second, third];
  expect(pages.map(({ rows, hasMore }) => [rows.length, hasMore])).toEqual([
    [50, true],
    [50, true],
    [30, false],
  ]);
  const times = pages.flatMap(({ rows }) => rows.map(({ receivedAt }) => Date.parse(receivedAt)));
  expect(times).toEqual([...times].sort((a, b) => b - a));
});

test('a whole read of invoices without a total neither ends the list nor puts it out of order', async () => {
  await backend.insert('jobs', [job({ paid_at: at(1), price: 1 })]);
  await backend.insert('invoices', [
    invoice({ paid_at: at(2), total_amount: 2 }),
    ...Array.from({ length: 50 }, () => invoice({ paid_at: at(3), total_amount: null })),
  ]);
  expect((await load()).rows.map(({ amount }) => amount)).toEqual([2, 1]);
});

test('a payment that moves between two reads fails the page, and is not listed twice', async () => {
  const jobs = Array.from({ length: 50 }, (_, minute) => job({ paid_at: at(minute + 1) }));
  await backend.insert('jobs', jobs);
  const first = await load();
  await backend.regions.AU.db.query('update jobs set paid_at = $1 where id = $2', [at(0), jobs[9]!.id]);
  await expect(load(first)).rejects.toThrow("Couldn't load the complete payment list");
});

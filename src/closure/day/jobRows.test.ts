import { expect, test } from 'vitest';
import { aJob } from '../../../tests/support/records.ts';
import type { ClosureDayJob } from './closureData';
import { closureJobRow, nextWeekday, summarizeDayRows, jobsToInvoice } from './jobRows';

const done = (fields: Partial<ClosureDayJob> = {}) => ({
  ...aJob({ status: 'completed' }),
  clients: null,
  ...fields,
});

test.each<[string, Partial<ClosureDayJob>, { listed: boolean; pending: boolean }]>([
  ['not billed', { payment_status: 'failed' }, { listed: true, pending: true }],
  ['of a season, which is billed monthly', { seasonal_plan_id: 's' }, { listed: false, pending: true }],
  ['a visit for a quote', { quote_visit_id: 'q' }, { listed: false, pending: true }],
  ['on an invoice', { invoice_id: 'i', payment_status: 'invoiced' }, { listed: false, pending: false }],
  ['on an invoice that has yet to go out', { invoice_id: 'i' }, { listed: true, pending: true }],
  [
    'declined, on an invoice',
    { invoice_id: 'i', payment_status: 'failed' },
    { listed: false, pending: false },
  ],
  ['marked as owed', { payment_status: 'invoiced' }, { listed: false, pending: false }],
  ['on the invoice of another job', { bill_to_invoice_id: 'i' }, { listed: false, pending: false }],
  ['paid ahead', { payment_status: 'prepaid' }, { listed: false, pending: false }],
  ['free', { price: 0 }, { listed: false, pending: false }],
  ['skipped', { status: 'skipped' }, { listed: false, pending: false }],
])('%s', (_case, fields, { listed, pending }) => {
  const job = done(fields);
  expect(jobsToInvoice([job]).length > 0).toBe(listed);
  expect(summarizeDayRows([closureJobRow(job, new Map())]).pendingCount > 0).toBe(pending);
});

test.each([
  ['Wednesday', '2025-04-09', '2025-04-10'],
  ['Friday', '2025-04-11', '2025-04-14'],
  ['Saturday', '2025-04-12', '2025-04-14'],
  ['Sunday', '2025-04-13', '2025-04-14'],
])('the next run after a %s', (_day, date, next) => {
  expect(nextWeekday(date)).toBe(next);
});

test('the finished jobs are grouped by who did them, and their prices are compared from three on', () => {
  const names = new Map([['tom', 'Tom']]);
  const rows = [
    done({ assigned_to: 'gone', price: 40 }),
    done({ assigned_to: 'tom', price: 95, notes: 'Gate' }),
    done({ price: 80, edited_by: 'gone' }),
    done({ assigned_to: 'tom', price: 95, status: 'skipped' }),
  ].map((job) => closureJobRow(job, names));
  const views = summarizeDayRows(rows);
  expect(views.groups.map(({ name, total, count }) => [name, total, count])).toEqual([
    ['Unassigned', 120, 2],
    ['Tom', 95, 1],
  ]);
  expect(views).toMatchObject({
    completedTotal: 215,
    outliers: { highest: { price: 95 }, lowest: { price: 40 } },
    withNotes: [{ price: 95 }],
    edited: [{ editedBy: 'Unknown' }],
  });
  expect(summarizeDayRows(rows.slice(1)).outliers).toBeNull();
});

import { expect, test } from 'vitest';
import { fromStandaloneInvoice } from '@/run/cards/workItem';
import { aClient, aJob, anInvoice } from '../../../../tests/support/records';
import { clientInvoiceCardRecord, isOpenClientInvoice } from './clientInvoices';
import { splitClientJobs } from './clientJobs';

test('jobs are split at the business’s today, and skipped or voided ones are in no list', () => {
  const lists = splitClientJobs(
    [
      aJob({ id: 'later', scheduled_date: '2026-05-20' }),
      aJob({ id: 'today', scheduled_date: '2026-05-10' }),
      aJob({ id: 'undated', scheduled_date: null }),
      aJob({ id: 'long ago', scheduled_date: '2026-04-01' }),
      aJob({ id: 'yesterday', scheduled_date: '2026-05-09' }),
      aJob({ id: 'done', status: 'completed' }),
      { ...aJob({ status: 'completed' }), invoice: { status: 'void' as const } },
      aJob({ status: 'skipped' }),
    ],
    '2026-05-10',
  );
  expect(Object.values(lists).map((jobs) => jobs.map(({ id }) => id))).toEqual([
    ['undated', 'today', 'later'],
    ['yesterday', 'long ago'],
    ['done'],
  ]);
});

test.each([
  ['draft', true, 'created'],
  ['sent', true, 'owed'],
  ['failed', true, 'failed'],
  ['processing', true, 'processing'],
  ['paid', false, 'paid'],
  ['refunded', false, 'refunded'],
  ['void', false, 'to_invoice'],
] as const)('an overdue invoice that is %s: open %s, its card %s', (status, isOpen, state) => {
  const card = fromStandaloneInvoice(clientInvoiceCardRecord(anInvoice({ status }), aClient(), 'Invoice'));
  expect([isOpenClientInvoice(status), card.status.state]).toEqual([isOpen, state]);
});

import { expect, test } from 'vitest';
import { aJob } from '../../../tests/support/records.ts';
import type { InvoiceHistoryRow } from './history/types';
import { rowsMatching } from './rows';

test.each([
  ['all', '', ['unpaid', 'invoiced', 'failed', 'processing', 'paid', 'prepaid']],
  ['unpaid', '', ['unpaid']],
  ['invoiced', '', ['invoiced', 'failed', 'processing']],
  ['paid', '', ['paid']],
  ['paid', 'hedge', []],
] as const)('of the rows at hand, "%s" and the search "%s" leave %s', (status, search, expected) => {
  const states = ['unpaid', 'invoiced', 'failed', 'processing', 'paid', 'prepaid'] as const;
  const rows = states.map((payment_status) =>
    aJob({ payment_status, service_type: 'Mowing' }),
  ) as unknown as InvoiceHistoryRow[];
  expect(rowsMatching(rows, search, status).map((row) => row.payment_status)).toEqual(expected);
});

import { expect, test } from 'vitest';
import { MONEY_COMMITTED_STATES, NOTHING_PAID_STATES } from '@/core/states';
import { freshBackend } from '../../../tests/support/backend.ts';
import { aJob } from '../../../tests/support/records.ts';
import type { InvoiceHistoryRow } from './history/types';
import { rowsMatching } from './rows';

const backend = freshBackend();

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

test('the rows at hand fall under the same pills as in the database', async () => {
  const states = [...NOTHING_PAID_STATES, ...MONEY_COMMITTED_STATES];
  const pillOf = (payment_status: string) =>
    (['unpaid', 'invoiced', 'paid'] as const).find(
      (pill) => rowsMatching([{ payment_status } as InvoiceHistoryRow], '', pill).length,
    ) ?? null;
  const { rows } = await backend.regions.AU.db.query(
    'select state, private.pill_of(state) as pill from unnest($1::text[]) state',
    [states],
  );
  expect(rows).toEqual(states.map((state) => ({ state, pill: pillOf(state) })));
});

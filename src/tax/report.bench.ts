import { test } from 'vitest';
import { aJob } from '../../tests/support/records';
import { setCachedTzid } from '@/core/identity';
import { getTaxConfig } from '@/i18n/tax';
import { generateIncomeCSV } from './csv';
import { summariseIncome } from './summaries';
import type { IncomeRow } from './types';

const terms = {
  cfg: getTaxConfig('AU'),
  country: 'AU',
  isRegistered: true,
  labels: { seasonal: 'Season', invoice: 'Invoice', refund: 'Refund' },
};

/** Every second invoice bills two jobs. */
const jobs = (count: number) =>
  Array.from({ length: count }, (_, index): IncomeRow => {
    const invoice_id = `i${Math.floor((index * 2) / 3)}`;
    return {
      ...aJob({
        payment_status: 'paid',
        completed_at: '2025-07-01T02:00:00+00:00',
        paid_at: '2025-07-02T02:00:00+00:00',
      }),
      client: { id: 'c', name: 'Ada Fern', pass_fees: null },
      invoice_id,
      invoice: { id: invoice_id, total_amount: 110, gst_amount: 10 },
    };
  });

// Ten times the rows should take at most 15 times as long.
test('a report’s income and its file', { timeout: 120_000 }, async ({ bench }) => {
  setCachedTzid('Australia/Sydney');
  const [few, many] = [jobs(1000), jobs(10_000)];
  const report = (rows: IncomeRow[]) => {
    const { jobRows } = summariseIncome(rows, [], terms);
    generateIncomeCSV(jobRows, true, 'AU');
  };
  await bench.compare(
    bench('1,000 rows', () => report(few)),
    bench('10,000 rows', () => report(many)),
  );
});

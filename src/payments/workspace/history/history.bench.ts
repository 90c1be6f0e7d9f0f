import { test } from 'vitest';
import { asCaller } from '../../../../local/db.ts';
import { freshBackend } from '../../../../tests/support/backend.ts';
import { growBusiness } from '../../../../tests/support/bigBusiness.ts';
import { people } from '../../../../tests/support/people.ts';
import type { InvoiceHistoryPage } from './types';

// Each call should take at most twice as long as the bare query. If visits share an invoice, the first bare query
// counts its amount more than once.

const backend = freshBackend();
/** About 2,000 of them are in the future. */
const JOBS = 22_040;

test('the history of 20,000 finished jobs', { timeout: 600_000 }, async ({ bench }) => {
  const { db } = backend.regions.AU;
  const business = people.owner.id;
  await growBusiness(db, business, JOBS);

  const ask = (call: string, values: unknown[] = []) =>
    asCaller(db, { role: 'authenticated', sub: business }, (tx) =>
      tx.query<{ page: InvoiceHistoryPage }>(`select get_invoice_history_page(${call}) as page`, values),
    );
  const twoYearsBack = await ask('p_to => current_date - 730');
  const { date, id } = twoYearsBack.rows[0]!.page.nextCursor!;

  await bench.compare(
    bench('the bare query', () =>
      db.query(
        `select count(*), sum(coalesce(i.total_amount, j.price))
        from jobs j left join invoices i on i.id = j.invoice_id
        where j.user_id = $1 and j.status = 'completed' and not j.archived`,
        [business],
      )),
    bench('the bare query, each invoice summed once', () =>
      db.query(
        `select sum(jobs), sum(amount) from (
          select count(*) as jobs, max(coalesce(i.total_amount, j.price)) as amount
          from jobs j left join invoices i on i.id = j.invoice_id
          where j.user_id = $1 and j.status = 'completed' and not j.archived group by coalesce(i.id, j.id)) once`,
        [business],
      )),
    bench('the first page', () => ask(`p_status => 'all'`)),
    bench('a late page', () => ask(`p_status => 'all', p_cursor_date => $1, p_cursor_id => $2`, [date, id])),
    bench('the bell’s call', () => ask(`p_status => 'unpaid', p_limit => 1`)),
    { iterations: 100, time: 0 },
  );
});

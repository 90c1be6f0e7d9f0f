import { test } from 'vitest';
import { asCaller } from '../../../local/db.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { growBusiness } from '../../../tests/support/bigBusiness.ts';
import { people } from '../../../tests/support/people.ts';

const backend = freshBackend();
const business = people.owner.id;

// The report may take three times as long as the bare sum.
test(
  'the activity statement of a year with 20,000 paid invoices',
  { timeout: 600_000 },
  async ({ bench }) => {
    const { db } = backend.regions.AU;
    await growBusiness(db, business, 22_400);
    await db.query('update profiles set is_gst_registered = true where id = $1', [business]);
    await db.query(
      `update invoices set total_amount = 66, gst_amount = 6, paid_at = current_date - 20 - invoice_number % 340
      where paid_at is not null`,
    );
    // The time for listing purchases doesn't depend on the number of invoices.
    await db.query('truncate expenses');
    await db.query('vacuum analyze');

    await bench.compare(
      bench('the bare sum', () =>
        db.query(
          `select sum(total_amount), sum(gst_amount) from invoices
          where user_id = $1 and status = 'paid' and paid_at between current_date - 365 and current_date`,
          [business],
        )),
      bench('the report', () =>
        asCaller(db, { role: 'authenticated', sub: business }, (tx) =>
          tx.query('select bas_report($1, current_date - 365, current_date)', [business]),
        )),
      { iterations: 100, time: 0 },
    );
  },
);

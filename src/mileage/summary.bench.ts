import { test } from 'vitest';
import { asCaller } from '../../local/db.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { growBusiness } from '../../tests/support/bigBusiness.ts';
import { people } from '../../tests/support/people.ts';

const backend = freshBackend();
const business = people.owner.id;

// The summary should take at most twice as long as the bare query.
test(
  "a year's mileage summary with 20,000 trips and as many jobs",
  { timeout: 600_000 },
  async ({ bench }) => {
    const { db } = backend.regions.AU;
    await growBusiness(db, business, 22_000);
    await db.query(`insert into mileage_settings (user_id, started_on) values ($1, '2000-01-01')`, [
      business,
    ]);

    await bench.compare(
      bench('the bare query', () =>
        db.query(
          `select (select sum(miles_counted) from mileage_trips
              where user_id = $1 and trip_date between current_date - 365 and current_date),
            (select json_agg(days) from (select scheduled_date, count(*) from jobs
              where user_id = $1 and scheduled_date between current_date - 365 and current_date
              group by scheduled_date) days)`,
          [business],
        )),
      bench('the summary', () =>
        asCaller(db, { role: 'authenticated', sub: business }, (tx) =>
          tx.query('select mileage_summary(current_date - 365, current_date)'),
        )),
      { iterations: 100, time: 0 },
    );
  },
);

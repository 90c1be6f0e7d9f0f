import type { Pool } from 'pg';
import { inTransaction } from '../../local/db.ts';

const CLIENTS = 2000;
const JOBS = 50_000;
const JOBS_A_DAY = 24;
const EXPENSES = 5000;
const DAYS_AHEAD = 84;
/** Clients whose work is all part of a season. */
const SEASONS = 400;

/**
 * Grows a business to 2,000 more clients and 50,000 more jobs: full days from more than five years ago until twelve
 * weeks ahead. Past jobs are done and invoiced, and all but the last fortnight's are paid. In those years it has logged
 * 5,000 expenses, and its owner has driven to each job. A feature with a table of its own adds a statement to `growth`.
 */
export async function growBusiness(db: Pool, businessId: string, jobs = JOBS): Promise<void> {
  await inTransaction(db, async (tx) => {
    // The jobs' triggers would take minutes for so many rows.
    await tx.query('alter table jobs disable trigger user');
    for (const statement of growth(jobs)) {
      await tx.query(statement, [businessId]);
      await tx.query('analyze'); // else the next rows' references are checked as if the tables were still small
    }
    await tx.query('set constraints all immediate');
    await tx.query('alter table jobs enable trigger user');
  });
  await db.query('vacuum analyze');
}

/** Ids are made from a row's number, so that the statements can refer to each other's rows. `$1` is the business. */
const idOf = (table: string, number: string) => `md5('${table}' || (${number}))::uuid`;

const visits = (jobs: number) => `(
  select n, ${idOf('client', `n % ${CLIENTS}`)} as client_id, day, day < current_date as is_done,
    day < current_date - 14 as is_paid
  from generate_series(1, ${jobs}) n, lateral (select current_date + ${DAYS_AHEAD} - n / ${JOBS_A_DAY} as day) d
) visits`;

/** The season of a visit, or, with a bill for so many visits, of its invoice. */
const seasonOf = (visitsABill = 1) =>
  `case when n % ${CLIENTS * visitsABill} < ${SEASONS} then ${idOf('season', `n % ${CLIENTS}`)} end`;

const growth = (jobs: number) => [
  `insert into clients (id, user_id, name, address_text, phone, email, lat, lng)
   select ${idOf('client', 'n')}, $1, 'Client ' || n, n || ' Riding Road, Hawthorne', '0412 55' || lpad(n::text, 4, '0'),
     'client' || n || '@mail.example', -27.46 + sin(n) / 20, 153.06 + cos(n * 1.7) / 20
   from generate_series(0, ${CLIENTS - 1}) n`,

  `insert into seasonal_plans (id, user_id, client_id, service_type, frequency, start_date, total_visits, billing_day,
     total_payments, visit_price_cents, monthly_amount_cents, season_total_cents)
   select ${idOf('season', 'n')}, $1, ${idOf('client', 'n')}, 'Mowing', 'Weekly', current_date - 90, 26, 1, 6, 6000,
     26000, 156000
   from generate_series(0, ${SEASONS - 1}) n`,

  `insert into invoices (id, user_id, client_id, seasonal_plan_id, invoice_number, status, share_token, issue_date,
     due_date, items, total_amount, net_amount, paid_at, created_at)
   select ${idOf('invoice', 'n')}, $1, client_id, ${seasonOf(4)}, 200000 - n,
     case when is_paid then 'paid' else 'sent' end, md5('token' || n), day, day + 7,
     '[{"id": "primary", "description": "Mowing", "price": 60}]', 60, 60, case when is_paid then day + 3 end, day
   from ${visits(jobs)} where is_done`,

  `insert into jobs (id, user_id, client_id, seasonal_plan_id, service_type, price, duration_minutes, scheduled_date,
     sort_order, status, completed_at, invoice_id, payment_status, created_at)
   select ${idOf('job', 'n')}, $1, client_id, ${seasonOf()}, 'Mowing', 60, 20, day, 100 + n % ${JOBS_A_DAY},
     case when is_done then 'completed' else 'pending' end, case when is_done then day + time '02:00' end,
     case when is_done then ${idOf('invoice', 'n')} end,
     case when is_paid then 'paid' when is_done then 'invoiced' else 'unpaid' end, least(day, current_date)
   from ${visits(jobs)}`,

  `insert into expenses (user_id, description, vendor, category, amount, gst_included, gst_code, gst_amount, date_incurred)
   select $1, 'Fuel ' || n, 'Store ' || n % 50, 'fuel_equipment', 66, true, 'gst', 6, current_date - n * 2000 / ${EXPENSES}
   from generate_series(1, ${EXPENSES}) n`,

  `insert into mileage_trips (user_id, driver_id, trip_date, leg_index, auto_key, source, purpose, classification,
     from_kind, from_label, to_kind, to_job_id, to_label, method, miles_lookup, miles_counted, lookup_source)
   select $1, $1, day, n % ${JOBS_A_DAY}, n::text, 'auto', 'Mowing', 'business', 'job', 'Client ' || n + 1, 'job',
     ${idOf('job', 'n')}, 'Client ' || n, 'lookup', 2.5, 2.5, 'geoapify'
   from ${visits(jobs)} where is_done`,
];

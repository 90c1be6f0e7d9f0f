import type { Pool } from 'pg';
import { inTransaction } from '../../local/db.ts';

const CLIENTS = 2000;
const JOBS = 50_000;
const JOBS_A_DAY = 24;
const EXPENSES = 5000;
const DAYS_AHEAD = 84;
/** Clients whose work is all part of a season. */
const SEASONS = 400;
const GUARDED = ['jobs', 'job_time_logs'];

/**
 * Grows a business to 2,000 more clients and 50,000 more jobs: full days from more than five years ago until twelve
 * weeks ahead. Past jobs are done and invoiced, and all but the last fortnight's are paid. In those years it has logged
 * 5,000 expenses, and its owner has driven to each job. Each day every member has clocked on, and timed a share of the jobs.
 * Clients were told of each visit, some have answered, and a third of the invoices was paid into the linked bank. A
 * feature with a table of its own adds a statement to `growth`.
 */
export async function growBusiness(db: Pool, businessId: string, jobs = JOBS): Promise<void> {
  await inTransaction(db, async (tx) => {
    // These tables' triggers would take minutes for so many rows.
    for (const table of GUARDED) await tx.query(`alter table ${table} disable trigger user`);
    for (const statement of growth(jobs)) {
      await tx.query(statement, [businessId]);
      await tx.query('analyze'); // else the next rows' references are checked as if the tables were still small
    }
    await tx.query('set constraints all immediate');
    for (const table of GUARDED) await tx.query(`alter table ${table} enable trigger user`);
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

/** The season of visit `n`. For the season of invoice `n`, pass how many visits a season has per bill. */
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

  `insert into time_entries (business_id, user_id, scheduled_date, clock_in, clock_out, source)
   select $1, user_id, day, day, day + time '08:00', 'crew'
   from business_members, (select distinct day from ${visits(jobs)} where is_done) days
   where business_id = $1
   on conflict do nothing`,

  `insert into hours_requests (business_id, worker_id, worker_name, target_kind, scheduled_date, reason, start_at, end_at,
     base, status, decided_by, decided_at)
   select business_id, user_id, display_name, 'shift', day, 'Loaded the truck first', day, day + time '08:00',
     private.hours_snapshot(business_id, user_id, 'shift', null, day), 'approved', $1, day + 1
   from business_members, generate_series(current_date - 330, current_date - 30, interval '1 day') at, date(at) day
   where business_id = $1 and role = 'operator'`,

  `insert into job_time_logs (user_id, job_id, worker_id, arrived_at, departed_at)
   select $1, ${idOf('job', 'n')}, team[1 + n % cardinality(team)], day + time '01:40', day + time '02:00'
   from ${visits(jobs)}, (select array_agg(user_id) as team from business_members where business_id = $1) members
   where is_done`,

  `insert into job_photos (business_id, job_id, uploaded_by, storage_path)
   select $1, ${idOf('job', 'n')}, $1, $1::uuid || '/' || n || '.jpg' from ${visits(jobs)} where is_done and n % 4 = 0`,

  `insert into email_queue (merchant_id, client_id, job_id, kind, subject, body, status, created_at, sent_at)
   select $1, client_id, ${idOf('job', 'n')}, 'visit_message', '', 'We come tomorrow', 'delivered', day - 1, day - 1
   from ${visits(jobs)} where is_done`,

  `insert into email_queue (merchant_id, client_id, invoice_id, kind, subject, body, status, created_at, sent_at)
   select $1, client_id, ${idOf('invoice', 'n')}, 'invoice', 'Your invoice', 'Thank you', 'delivered', day, day
   from ${visits(jobs)} where is_done`,

  `insert into sms_messages (user_id, client_id, job_id, direction, kind, body, status, created_at, sent_at, read_at)
   select $1::uuid, client_id, ${idOf('job', 'n')}, 'out', 'reminder', 'We come tomorrow', 'delivered', day - 1, day - 1, null
   from ${visits(jobs)} where is_done
   union all
   select $1::uuid, client_id, null, 'in', 'reply', 'The gate is open', 'received', day, null, case when is_paid then day end
   from ${visits(jobs)} where is_done and n % 10 = 0`,

  `insert into bank_feed_connections (id, user_id, account_ref, institution_name, last_synced_at)
   values (${idOf('bank', '0')}, $1, 'everyday', 'Riverbend Bank', now())`,

  `insert into bank_feed_transactions (user_id, connection_id, line_ref, description, amount_cents, status, posted_on,
     match_action, match_reason, invoice_ids, matched_at, seen)
   select $1::uuid, ${idOf('bank', '0')}, 'in ' || n, 'Transfer from Client ' || n % ${CLIENTS}, 6000, 'posted',
     least(day + 3, current_date), case when is_paid then 'confirmed' else 'review' end, 'none',
     case when is_paid then array[${idOf('invoice', 'n')}] else '{}' end, case when is_paid then day + 3 end, true
   from ${visits(jobs)} where is_done and n % 3 = 0
   union all
   select $1::uuid, ${idOf('bank', '0')}, 'out ' || id, description, -6600, 'posted', date_incurred, 'ignored', 'debit', '{}',
     null, true
   from expenses where user_id = $1`,
];

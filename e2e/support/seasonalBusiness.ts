import { randomUUID } from 'node:crypto';
import { Temporal } from 'temporal-polyfill';
import { inTransaction } from '../../local/db.ts';
import { DEMO_PASSWORD } from '../../local/demo/businesses.ts';
import { createAccounts, createBusiness } from '../../local/demo/createBusiness.ts';
import { daysAround, type Days } from '../../local/demo/days.ts';
import { insertRows, type NewRow } from '../../local/rows.ts';
import { morningZone, ownedBy, workingWeek } from './business.ts';
import type { Demo } from './demo.ts';

// An American business at the end of its day, with a season that runs and one that is offered.

const PEOPLE = {
  Dana: { role: 'admin', phone: '(512) 555-0100' },
  Eli: { role: 'office', can_autopay: false },
  Rob: { role: 'operator', hourly_rate: 30 },
} as const;
type Member = keyof typeof PEOPLE;

const CLIENTS = ['Abe', 'Bea', 'Cal', 'Dot', 'Eve', 'Fay', 'Gil Park', 'Ida'] as const;
type ClientName = (typeof CLIENTS)[number];
const WITH_AUTOPAY: ClientName[] = ['Abe', 'Gil Park'];

const HOME = { lat: 30.267, lng: -97.743 };

/**
 * Dana charges no tax, takes cards at her own cost and sends invoices by e-mail. Eli, in her office, may not charge
 * saved cards. Rob was on the clock from four to six this morning, at 30 an hour. All work is mowing.
 *
 * - Done today by Rob: Abe 45 (AutoPay), Bea 80, Dot 50 (she has two prepaid visits left). Fay's 30 was skipped.
 * - Done before: Abe 60 yesterday, Cal 40 ten days ago, whom neither e-mail nor text reaches.
 * - Eve's 70 of yesterday is still pending. Tomorrow are Bea and Fay.
 * - Bea owes 120, which was due five days ago. Fay has a quote of 900.
 * - Gil Park's season began on the 1st of last month: ten weekly visits at 45, in three bills of 150, of which the
 *   first was paid and the second failed. Ida's offer of a season expired yesterday.
 */
export async function seasonalBusiness(demo: Demo) {
  const setup = demo.backend.regions.US;
  const tzid = morningZone();
  const today = Temporal.Now.plainDateISO(tzid);
  const days = daysAround(today, tzid);
  const people = Object.entries(PEOPLE).map(([full_name, membership]) => ({
    email: `${full_name.toLowerCase()}@danas.example`,
    full_name,
    ...membership,
  }));
  const [Dana, Eli, Rob] = (await createAccounts(setup, people, DEMO_PASSWORD)) as [string, string, string];
  const ids: Record<Member, string> = { Dana, Eli, Rob };
  const clients = CLIENTS.map((name, i) => aClient(Dana, name, i));
  const clientId = (name: ClientName) => clients[CLIENTS.indexOf(name)]!.id;
  const season = gilsSeason(ids, clientId('Gil Park'), today, days);

  await inTransaction(setup.db, async (tx) => {
    await createBusiness(
      tx,
      {
        business_name: 'Dana’s Lawns',
        country: 'US',
        tzid,
        home_address: '1 Congress Ave, Austin, TX 78701',
        home_lat: HOME.lat,
        home_lng: HOME.lng,
        is_gst_registered: false,
        invoice_setup_complete: true,
        default_invoice_delivery: 'email',
        default_pass_fees: false,
        stripe_account_id: 'acct_dana',
        stripe_onboarded: true,
      },
      people.map((person, i) => ({
        ...person,
        id: ids[person.full_name as Member],
        created_at: days.moment(-90, i),
      })),
    );
    await insertRows(tx, 'user_schedules', ownedBy(Dana, workingWeek(480)));
    await insertRows(tx, 'time_entries', [
      {
        business_id: Dana,
        user_id: Rob,
        scheduled_date: days.date(0),
        clock_in: days.moment(0, -180),
        clock_out: days.moment(0, -60),
      },
    ]);
    await insertRows(tx, 'clients', clients);
    await insertRows(
      tx,
      'payment_authorities',
      WITH_AUTOPAY.map((name) => ({
        merchant_id: Dana,
        client_id: clientId(name),
        brand: 'card',
        platform_customer_id: customerOf(name),
        platform_payment_method_id: `pm_${idOf(name)}`,
      })),
    );
    await insertRows(tx, 'prepaid_balances', [
      {
        user_id: Dana,
        client_id: clientId('Dot'),
        service_type: 'Mowing',
        price_per_visit_cents: 5000,
        total_visits: 2,
      },
    ]);
    await tx.query('set constraints all deferred'); // a season and its first visit refer to each other
    await insertRows(tx, 'seasonal_plans', [season.plan]);
    await insertRows(tx, 'invoices', [...season.bills, ...papers(Dana, clientId, today, days, tzid)]);
    await insertRows(tx, 'jobs', [...season.visits, ...work(ids, clientId, days)]);
  });

  return {
    ids,
    tzid,
    today,
    days,
    clientId,
    gilsPlanId: season.plan.id,
    phoneOf: (member: Member) => demo.phoneOfUser(ids[member], tzid, 'US'),
    /** The rows of a query, in which `$1` is the business. */
    query: async <Row extends object>(sql: string, ...more: unknown[]) =>
      (await setup.db.query<Row>(sql, [Dana, ...more])).rows,
  };
}

export type SeasonalBusiness = Awaited<ReturnType<typeof seasonalBusiness>>;

const idOf = (name: ClientName) => name.toLowerCase().replace(' ', '_');
const customerOf = (name: ClientName) => `cus_${idOf(name)}`;

const aClient = (user_id: string, name: ClientName, i: number) => ({
  id: randomUUID(),
  user_id,
  name,
  address_text: `${10 + i} Elm St, Austin, TX 78701`,
  phone: name === 'Cal' ? null : `(512) 555-01${10 + i}`,
  email: name === 'Cal' ? null : `${idOf(name)}@clients.example`,
  stripe_customer_id: WITH_AUTOPAY.includes(name) ? customerOf(name) : null,
  lat: HOME.lat + (i + 1) * 0.004,
  lng: HOME.lng + (i % 3) * 0.004,
});

function work({ Dana, Rob }: Record<Member, string>, clientId: (name: ClientName) => string, days: Days) {
  const visit = (client: ClientName, day: number, price: number, more: Partial<NewRow<'jobs'>>) => ({
    user_id: Dana,
    client_id: clientId(client),
    service_type: 'Mowing',
    price,
    duration_minutes: 30,
    scheduled_date: days.date(day),
    ...more,
  });
  const done = (day: number, minute: number) =>
    ({
      status: 'completed',
      started_at: days.moment(day, minute - 30),
      completed_at: days.moment(day, minute),
    }) as const;

  return [
    visit('Abe', 0, 45, { assigned_to: Rob, sort_order: 1, ...done(0, -140) }),
    visit('Bea', 0, 80, { assigned_to: Rob, sort_order: 2, ...done(0, -100) }),
    visit('Dot', 0, 50, { assigned_to: Rob, sort_order: 3, ...done(0, -65) }),
    visit('Fay', 0, 30, { sort_order: 4, status: 'skipped', skip_reason: 'No access' }),
    visit('Abe', -1, 60, { assigned_to: Dana, ...done(-1, 60) }),
    visit('Cal', -10, 40, { assigned_to: Dana, ...done(-10, 60) }),
    visit('Eve', -1, 70, { assigned_to: Dana }),
    visit('Bea', 1, 80, { assigned_to: Rob, sort_order: 1 }),
    visit('Fay', 1, 30, { assigned_to: Rob, sort_order: 2 }),
  ];
}

/** An invoice or quote of one line, without tax or fees. */
const paper = (user_id: string, invoice_number: number, description: string, price: number) => ({
  id: randomUUID(),
  user_id,
  invoice_number,
  share_token: randomUUID().replaceAll('-', ''),
  items: [{ id: 'primary', description, price }],
  total_amount: price,
  net_amount: price,
});

const sentOn = (day: number, days: Days) =>
  ({
    status: 'sent',
    created_at: days.moment(day, 0),
    issue_date: days.date(day),
    last_sent_at: days.moment(day, 5),
    sent_via: 'email',
  }) as const;

/** Bea's invoice, Fay's quote and Ida's offer. */
function papers(
  user_id: string,
  clientId: (name: ClientName) => string,
  today: Temporal.PlainDate,
  days: Days,
  tzid: string,
): NewRow<'invoices'>[] {
  return [
    {
      ...paper(user_id, 3001, 'Mowing', 120),
      client_id: clientId('Bea'),
      ...sentOn(-12, days),
      due_date: days.date(-5),
    },
    {
      ...paper(user_id, 3101, 'New lawn', 900),
      client_id: clientId('Fay'),
      type: 'quote',
      ...sentOn(-12, days),
      due_date: days.date(-5),
      valid_days: 30,
      valid_until: days.date(18),
    },
    {
      ...paper(user_id, 3102, 'Mowing', 200),
      client_id: clientId('Ida'),
      type: 'quote',
      ...sentOn(-15, days),
      valid_days: 14,
      valid_until: days.date(-1),
      quote_meta: idasTerms(today.add({ days: 10 }), tzid),
    },
  ];
}

/** Four weekly visits at 50. They are too close together for a second bill. */
const idasTerms = (start: Temporal.PlainDate, tzid: string) => ({
  type: 'seasonal',
  service_type: 'Mowing',
  frequency: 'Weekly',
  freq_days: 7,
  total_visits: 4,
  visit_price_cents: 5000,
  season_total_cents: 20_000,
  start_date: start.toString(),
  start_time: '09:00',
  end_date: start.add({ days: 21 }).toString(),
  last_visit_date: start.add({ days: 21 }).toString(),
  billing_day: 1,
  total_payments: 1,
  monthly_amount_cents: 20_000,
  last_bill_cents: 20_000,
  next_billing_date: firstOfMonthFrom(start).toString(),
  last_billing_date: firstOfMonthFrom(start).toString(),
  tzid,
});

const firstOfMonthFrom = (day: Temporal.PlainDate) =>
  day.day === 1 ? day : day.with({ day: 1 }).add({ months: 1 });

function gilsSeason(
  { Dana, Rob }: Record<Member, string>,
  client_id: string,
  today: Temporal.PlainDate,
  days: Days,
) {
  const start = today.with({ day: 1 }).subtract({ months: 1 });
  const planId = randomUUID();
  const visitIds = Array.from({ length: 10 }, () => randomUUID());
  const visits = visitIds.map((id, i): NewRow<'jobs'> => {
    const usual = today.until(start.add({ weeks: i })).days;
    // Keeps the season off today and tomorrow: their figures must not depend on the day of the month.
    const day = usual === 0 || usual === 1 ? usual + 2 : usual;
    const isDone = day < 0;
    return {
      id,
      user_id: Dana,
      client_id,
      seasonal_plan_id: planId,
      recurrence_source_id: visitIds[i - 1] ?? null,
      visit_number: i + 1,
      end_after_visits: visitIds.length,
      frequency: 'Weekly',
      service_type: 'Mowing',
      price: 45,
      duration_minutes: 30,
      scheduled_date: days.date(day),
      assigned_to: Rob,
      status: isDone ? 'completed' : 'pending',
      payment_status: isDone ? 'prepaid' : 'unpaid',
      completed_at: isDone ? days.moment(day, 60) : null,
    };
  });

  const bill = (installment_number: number) => {
    const issued = start.add({ months: installment_number - 1 });
    const day = today.until(issued).days;
    return {
      ...paper(Dana, 3200 + installment_number, 'Mowing', 150),
      client_id,
      seasonal_plan_id: planId,
      installment_number,
      created_at: days.moment(day, 0),
      issue_date: days.date(day),
      due_date: days.date(day + 14),
    };
  };
  const bills: NewRow<'invoices'>[] = [
    { ...bill(1), status: 'paid', paid_at: days.moment(today.until(start).days, 10) },
    { ...bill(2), status: 'failed' },
  ];

  const plan = {
    id: planId,
    user_id: Dana,
    client_id,
    root_job_id: visitIds[0],
    service_type: 'Mowing',
    frequency: 'Weekly',
    start_date: start.toString(),
    next_billing_date: start.add({ months: 2 }).toString(),
    total_visits: visits.length,
    visits_completed: visits.filter(({ status }) => status === 'completed').length,
    total_payments: 3,
    payments_made: bills.length,
    billing_day: 1,
    visit_price_cents: 4500,
    monthly_amount_cents: 15_000,
    season_total_cents: 45_000,
    amount_billed_cents: 30_000,
  };
  return { plan, visits, bills };
}

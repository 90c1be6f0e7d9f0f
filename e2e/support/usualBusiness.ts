/*
 * Fills the AU region's database with one business and returns ways to open its members' phones
 * and to add or read rows. The accounts come first, because their ids go into the visits as owner
 * and worker. Clients and visits are then built in memory, and the business with its rows is
 * written in a single transaction.
 */
import { randomUUID } from 'node:crypto';
import { Temporal } from 'temporal-polyfill';
import { inTransaction } from '../../local/db.ts';
import { DEMO_PASSWORD } from '../../local/demo/businesses.ts';
import { createAccounts, createBusiness, type Person } from '../../local/demo/createBusiness.ts';
import { daysAround, type Days } from '../../local/demo/days.ts';
import { demoSeasons } from '../../local/demo/season.ts';
import { insertRows, type NewRow, type TableName } from '../../local/rows.ts';
import { aClient, HOME_ADDRESS, morningZone, ownedBy, workingWeek } from './business.ts';
import type { Demo } from './demo.ts';
import type { Phone } from './phone.ts';

// A small business whose figures a journey can add up in its head. The demo businesses are free to change.

const PEOPLE = {
  Sam: { role: 'admin' },
  Ana: { role: 'office', can_see_pay: false, can_see_finances: false },
  Tom: { role: 'operator', hourly_rate: 30 },
} satisfies Record<string, Partial<Person>>;
type Member = keyof typeof PEOPLE;

/**
 * Each name's position goes to aClient with it, so a name put in the middle shifts the number of
 * those after it. The split is at spaces, so a name has to be one word.
 */
const CLIENTS = 'Nora Lee Ivy Gus Omar Pia Kim Bo Zoe Yan Eve Abe Cal Dee Fay'.split(' ');

export interface UsualBusiness {
  ids: Record<Member, string>;
  tzid: string;
  days: Days;
  clientId(name: string): string;
  phoneOf(member: Member): Promise<Phone>;
  /** Adds rows past row security. */
  add<T extends TableName>(table: T, rows: NewRow<T>[]): Promise<void>;
  /** The rows of a query, in which `$1` is the business. */
  query<Row extends object>(sql: string, ...more: unknown[]): Promise<Row[]>;
}

/**
 * Today: Sam has Nora, Lee, Ivy (prepaid), Gus (a season), Omar and Pia; Tom has done Kim and has Bo; Zoe has no
 * worker. Yan's visit was left over yesterday, and tomorrow are three stops of a high-volume service.
 */
export async function usualBusiness(demo: Demo): Promise<UsualBusiness> {
  const setup = demo.backend.regions.AU;
  const tzid = morningZone();
  // Read once, in the business's own zone, so visits and seasons agree on the day even if midnight
  // passes during the setup.
  const today = Temporal.Now.plainDateISO(tzid);
  const days = daysAround(today, tzid);
  const people = Object.entries(PEOPLE).map(([full_name, rights]) => ({
    email: `${full_name.toLowerCase()}@sams.example`,
    full_name,
    ...rights,
  }));
  // Relies on the ids coming back in the order of PEOPLE. A member who is added or moved there has
  // to be matched here, as the cast hides a mismatch.
  const [Sam, Ana, Tom] = (await createAccounts(setup, people, DEMO_PASSWORD)) as [string, string, string];
  const ids = { Sam, Ana, Tom };
  const clients = CLIENTS.map((name, i) => aClient(Sam, name, i));
  // A name that isn't in CLIENTS throws here, when the id of undefined is read.
  const clientId = (name: string) => clients.find((client) => client.name === name)!.id;
  const jobs = work(ids, clientId, days);

  await inTransaction(setup.db, async (tx) => {
    await createBusiness(
      tx,
      {
        business_name: 'Sam’s Mowing',
        tzid,
        daily_goal: 300,
        default_start_time: '07:30',
        ...HOME_ADDRESS,
      },
      people.map((person, i) => ({
        ...person,
        id: ids[person.full_name as Member],
        created_at: days.moment(-90, i),
      })),
    );
    await insertRows(tx, 'user_schedules', ownedBy(Sam, workingWeek(480)));
    await insertRows(tx, 'user_services', ownedBy(Sam, SERVICES));
    await insertRows(tx, 'clients', clients);
    await tx.query('set constraints all deferred'); // a season and its first visit refer to each other
    // The plans are derived from the visits, which already carry their plan's id. So the visits
    // must be complete by now, although they are inserted after the plans.
    await insertRows(tx, 'seasonal_plans', demoSeasons(jobs, today));
    await insertRows(tx, 'jobs', jobs);
    // Balances are in cents: 6000 is 60 a visit, whereas Ivy's visit today is priced at 55.
    await insertRows(tx, 'prepaid_balances', [
      {
        user_id: Sam,
        client_id: clientId('Ivy'),
        service_type: 'Mowing',
        price_per_visit_cents: 6000,
        total_visits: 4,
      },
    ]);
    await insertRows(tx, 'invoices', ownedBy(Sam, sentInvoices(clientId('Fay'), days)));
  });

  return {
    ids,
    tzid,
    days,
    clientId,
    phoneOf: (member) => demo.phoneOfUser(ids[member], tzid),
    add: (table, rows) => insertRows(setup.db, table, rows),
    // The business takes the first place, so the caller's own values start at `$2`.
    query: async <Row extends object>(sql: string, ...more: unknown[]) =>
      (await setup.db.query<Row>(sql, [Sam, ...more])).rows,
  };
}

/**
 * Visits don't read these defaults. A mowing visit below lasts 30 minutes at a price of its own,
 * while the service says 45 minutes and 60.
 */
const SERVICES = [
  { service_name: 'Mowing', default_price: 60, duration_minutes: 45, default_frequency: 'Fortnightly' },
  { service_name: 'Hedging', default_price: 80, duration_minutes: 60, is_one_off: true },
  { service_name: 'Verge', default_price: 40, duration_minutes: 15, is_high_volume: true },
];

function work({ Sam, Tom }: UsualBusiness['ids'], clientId: (name: string) => string, days: Days) {
  // Counts the visits of each day so far, whoever works them, so the order of the calls decides
  // sort_order. Today Lee is 2, Ivy 3, Gus 4 and Omar 5; moving a line in the list below renumbers
  // the ones after it.
  const places = new Map<number, number>();
  // What `more` holds is spread last and wins over the defaults, even with null, as for a visit
  // without a worker.
  function visit(day: number, client: string, price: number, more: Partial<NewRow<'jobs'>> = {}) {
    places.set(day, (places.get(day) ?? 0) + 1);
    return {
      id: randomUUID(),
      user_id: Sam,
      client_id: clientId(client),
      service_type: 'Mowing',
      price,
      duration_minutes: 30,
      scheduled_date: days.date(day),
      sort_order: places.get(day),
      assigned_to: Sam,
      ...more,
    };
  }
  const done = (day: number) =>
    ({
      status: 'completed',
      started_at: days.moment(day, -60),
      completed_at: days.moment(day, -20),
    }) as const;

  /** Ten weekly visits, of which today's is the fourth. */
  function season(client: string, price: number): NewRow<'jobs'>[] {
    const plan = { seasonal_plan_id: randomUUID(), frequency: 'Weekly', end_after_visits: 10 };
    // Made before the visits, since each one refers to the id of the one before it. The first has
    // none and gets null.
    const ids = Array.from({ length: 10 }, () => randomUUID());
    return ids.map((id, i) => {
      // The index 0 gives 21 days ago, 3 gives today and 9 gives 42 days ahead.
      const day = (i - 3) * 7;
      const open = {
        status: 'pending',
        started_at: null,
        completed_at: null,
        payment_status: 'unpaid',
      } as const;
      // Today counts as open, so three visits are completed and prepaid, and seven are pending and
      // unpaid.
      const state = day < 0 ? { ...done(day), payment_status: 'prepaid' as const } : open;
      return visit(day, client, price, {
        id,
        ...plan,
        ...state,
        visit_number: i + 1,
        recurrence_source_id: ids[i - 1] ?? null,
      });
    });
  }

  // Today's prices add up to 515 for Sam and 115 for Tom, and Zoe's 90 makes it 720. A changed
  // price or worker changes these sums.
  return [
    visit(0, 'Nora', 60, { frequency: 'Weekly', visit_number: 1, notes: 'Gate code 4417' }),
    visit(0, 'Lee', 120, { service_type: 'Hedging' }),
    visit(0, 'Ivy', 55),
    ...season('Gus', 50),
    visit(0, 'Omar', 180, { service_type: 'Hedging' }),
    visit(0, 'Pia', 50),
    visit(0, 'Kim', 70, { assigned_to: Tom, ...done(0) }),
    visit(0, 'Bo', 45, { assigned_to: Tom }),
    visit(0, 'Zoe', 90, { assigned_to: null }),
    visit(-1, 'Yan', 65),
    visit(-3, 'Eve', 60, { status: 'skipped', skip_reason: 'Weather' }),
    visit(-30, 'Eve', 60, { status: 'skipped', skip_reason: 'Weather' }),
    ...['Abe', 'Cal', 'Dee'].map((client) =>
      visit(1, client, 40, { service_type: 'Verge', duration_minutes: 15 }),
    ),
  ];
}

/**
 * Number 1041 is for 80 and 1042 for 100, so 180 is outstanding, due in five days and not yet
 * late. The owner is left out here and added by the caller.
 */
const sentInvoices = (client_id: string, days: Days) =>
  [80, 100].map((amount, i) => ({
    client_id,
    invoice_number: 1041 + i,
    status: 'sent' as const,
    share_token: randomUUID().replaceAll('-', ''),
    issue_date: days.date(-2),
    due_date: days.date(5),
    items: [{ id: 'primary', description: 'Mowing', price: amount }],
    total_amount: amount,
    net_amount: amount,
  }));

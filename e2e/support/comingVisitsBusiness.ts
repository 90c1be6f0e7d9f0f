/*
 * Sets up a business whose visits all lie ahead, for journeys that change or bill them. Every date
 * is counted from one `today`, taken in a zone where it is morning. Accounts come first, as their
 * ids go into the rows, and one transaction then stores the business, its clients, an invoice and
 * the visits. The returned functions open a member's phone and read back the stored state in a
 * form that is easy to compare.
 */
import { randomUUID } from 'node:crypto';
import { Temporal } from 'temporal-polyfill';
import { inTransaction } from '../../local/db.ts';
import { DEMO_PASSWORD } from '../../local/demo/businesses.ts';
import { createAccounts, createBusiness } from '../../local/demo/createBusiness.ts';
import { daysAround } from '../../local/demo/days.ts';
import { insertRows, type NewRow } from '../../local/rows.ts';
import { aClient, HOME_ADDRESS, morningZone, ownedBy, workingWeek } from './business.ts';
import type { Demo } from './demo.ts';

/**
 * The order matters: the ids of the new accounts are matched to these people by position.
 */
const PEOPLE = [
  { full_name: 'Jo', email: 'jo@jos.example', phone: '0412 555 300', role: 'admin' },
  { full_name: 'Kim', email: 'kim@jos.example', phone: '0412 555 301', role: 'operator' },
] as const;

const CLIENTS = ['Abe', 'Ann', 'Ben', 'Cal', 'Dee'] as const;
type ClientName = (typeof CLIENTS)[number];

/**
 * Jo charges GST and takes cards, but hasn't stored her bank details. Her crew is Kim. In two days she visits Abe, Ann
 * and Ben, who has his invoice 3001 already. Her "Mowing" costs 50: Cal gets it weekly, three times from the fourth day
 * on, and Dee once, on the fifth.
 */
export async function comingVisitsBusiness(demo: Demo) {
  const setup = demo.backend.regions.AU;
  const tzid = morningZone();
  const today = Temporal.Now.plainDateISO(tzid);
  const days = daysAround(today, tzid);
  const [Jo, Kim] = (await createAccounts(setup, [...PEOPLE], DEMO_PASSWORD)) as [string, string];
  const ids = { Jo, Kim };
  // The spread comes last, so Abe's number replaces the one from `aClient`. For the others it
  // spreads `false`, which adds nothing.
  const clients = CLIENTS.map((name, i) => ({
    ...aClient(Jo, name, i),
    ...(name === 'Abe' && { phone: '+61 412 555 400' }),
  }));
  const clientId = (name: ClientName) => clients[CLIENTS.indexOf(name)]!.id;
  // `more` is spread last and so can override any default, as Ben's price of 110 does with the
  // usual 50.
  const visit = (client: ClientName, day: number, more: Partial<NewRow<'jobs'>> = {}) => ({
    client_id: clientId(client),
    service_type: 'Mowing',
    price: 50,
    duration_minutes: 30,
    scheduled_date: days.date(day),
    assigned_to: Jo,
    ...more,
  });
  // The id is made here and not by the database, because Ben's visit has to name it. The amounts
  // belong together: 100 net and 10 GST make the 110 that his visit costs too.
  const invoice = {
    id: randomUUID(),
    client_id: clientId('Ben'),
    invoice_number: 3001,
    status: 'sent' as const,
    share_token: randomUUID().replaceAll('-', ''),
    issue_date: days.date(0),
    due_date: days.date(7),
    items: [{ id: 'primary', description: 'Hedging', price: 110 }],
    total_amount: 110,
    gst_amount: 10,
    net_amount: 100,
  };

  await inTransaction(setup.db, async (tx) => {
    await createBusiness(
      tx,
      {
        business_name: 'Jo’s Mowing',
        tzid,
        default_start_time: '07:30',
        ...HOME_ADDRESS,
        is_gst_registered: true,
        business_abn: '51 824 753 556',
        invoice_setup_complete: true,
        stripe_account_id: 'acct_jo',
        stripe_platform: 'au',
        stripe_onboarded: true,
      },
      PEOPLE.map((person, i) => ({ ...person, id: [Jo, Kim][i]!, created_at: days.moment(-90, i) })),
    );
    // 480 minutes are eight hours, on all seven days, so no visit falls on a day off whatever
    // weekday the journey runs on.
    await insertRows(tx, 'user_schedules', ownedBy(Jo, workingWeek(480)));
    await insertRows(tx, 'user_services', [
      { user_id: Jo, service_name: 'Mowing', default_price: 50, duration_minutes: 30 },
    ]);
    await insertRows(tx, 'clients', clients);
    // Goes in before the visits, since Ben's refers to it.
    await insertRows(tx, 'invoices', ownedBy(Jo, [invoice]));
    // The first three share a day, so `sort_order` sets their sequence. Cal's weekly series goes
    // in as its first visit alone, which carries the total of three.
    await insertRows(
      tx,
      'jobs',
      ownedBy(Jo, [
        visit('Abe', 2, { sort_order: 1 }),
        visit('Ann', 2, { sort_order: 2 }),
        visit('Ben', 2, { sort_order: 3, price: 110, payment_status: 'invoiced', invoice_id: invoice.id }),
        visit('Cal', 4, { frequency: 'Weekly', visit_number: 1, end_after_visits: 3 }),
        visit('Dee', 5),
      ]),
    );
  });

  return {
    tzid,
    today,
    phoneOf: (member: keyof typeof ids) => demo.phoneOfUser(ids[member], tzid),
    /** What the backend has stored of a member. */
    async profileOf(member: keyof typeof ids): Promise<Record<string, unknown>> {
      // As JSON, the row's dates and times arrive as plain strings and not as objects made by the
      // database driver.
      const { rows } = await setup.db.query('select to_jsonb(p) as profile from profiles p where id = $1', [
        ids[member],
      ]);
      return rows[0].profile;
    },
    /** A client's visits, each as its day from today and its price. */
    async visitsOf(client: ClientName): Promise<string[]> {
      // Subtracting two dates gives whole days, and the cast to float drops trailing zeros from
      // the price: Ben's visit reads "2 110", Dee's "5 50". Archived visits are left out. Visits
      // on the same day come in no fixed order, as only the date is sorted by.
      const { rows } = await setup.db.query<{ visit: string }>(
        `select concat_ws(' ', scheduled_date - $2::date, price::float) as visit from jobs
         where client_id = $1 and not archived order by scheduled_date`,
        [clientId(client), days.date(0)],
      );
      return rows.map((row) => row.visit);
    },
  };
}

export type ComingVisitsBusiness = Awaited<ReturnType<typeof comingVisitsBusiness>>;

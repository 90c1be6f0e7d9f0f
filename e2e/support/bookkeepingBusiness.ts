import { randomUUID } from 'node:crypto';
import { Temporal } from 'temporal-polyfill';
import { inTransaction } from '../../local/db.ts';
import { DEMO_PASSWORD } from '../../local/demo/businesses.ts';
import { createAccounts, createBusiness, type Person } from '../../local/demo/createBusiness.ts';
import { daysAround, type Days } from '../../local/demo/days.ts';
import { insertRows, type NewRow, type TableName } from '../../local/rows.ts';
import { aClient, HOME_ADDRESS, morningZone, ownedBy, workingWeek } from './business.ts';
import type { Demo } from './demo.ts';

// A business for the journeys through tax reports and bank payments, whose figures can be added up in one's head.

const PEOPLE = {
  Rita: { role: 'admin' },
  Olu: { role: 'office', can_see_pay: false, can_see_finances: true },
  Kit: { role: 'operator', hourly_rate: 30 },
} satisfies Record<string, Partial<Person>>;
type Member = keyof typeof PEOPLE;

const CLIENTS = [
  'Kim Hale',
  'Toby Bell',
  'Toby Moss',
  'Pat Reed',
  'Oak Strata',
  'Tess Carr',
  'Uma Voss',
  'Finn Lowe',
  'Ivy Quinn',
] as const;
type ClientName = (typeof CLIENTS)[number];

const CARD_ACCOUNT = 'acct_rita';
const PUSH_TOKEN = 'ExponentPushToken[rita]';

/**
 * Rita charges GST. In the last ten days:
 *
 * - Received: 110 from Uma (invoice 501), who got 22 back; 220 by Finn's card (502), less a fee of 5; 55 in cash from
 *   Ivy.
 * - Spent: 33 on fuel, of which 3 are GST; 12 without GST on "=Odd", which a spreadsheet would take for a formula.
 * - Kit worked one shift of two hours, at 30 an hour.
 *
 * Sent four days ago, without tax: Kim 165 (601), both Tobys 95 (602, 603), Pat 100 (604), Oak Strata 70 and 50
 * (605, 606). Twenty days ago: Tess 75 (607).
 */
export async function bookkeepingBusiness(demo: Demo) {
  const setup = demo.backend.regions.AU;
  const tzid = morningZone();
  const days = daysAround(Temporal.Now.plainDateISO(tzid), tzid);
  const people = Object.entries(PEOPLE).map(([full_name, rights]) => ({
    email: `${full_name.toLowerCase()}@ritas.example`,
    full_name,
    ...rights,
  }));
  const [Rita, Olu, Kit] = (await createAccounts(setup, people, DEMO_PASSWORD)) as [string, string, string];
  const ids = { Rita, Olu, Kit };
  const clients = CLIENTS.map((name, i) => ({
    ...aClient(Rita, name, i),
    email: `${name.toLowerCase().replace(' ', '.')}@clients.example`,
  }));
  const clientId = (name: ClientName) => clients[CLIENTS.indexOf(name)]!.id;
  const invoices = invoicesOf(clientId, days);
  const invoiceId = (number: number) => invoices.find((invoice) => invoice.invoice_number === number)!.id;

  await inTransaction(setup.db, async (tx) => {
    await createBusiness(
      tx,
      {
        business_name: 'Rita’s Gardens',
        tzid,
        ...HOME_ADDRESS,
        is_gst_registered: true,
        invoice_setup_complete: true,
        stripe_account_id: CARD_ACCOUNT,
        stripe_onboarded: true,
        default_pass_fees: false,
      },
      people.map((person, i) => ({
        ...person,
        id: ids[person.full_name as Member],
        created_at: days.moment(-90, i),
      })),
    );
    await tx.query('update profiles set push_token = $1 where id = $2', [PUSH_TOKEN, Rita]);
    await insertRows(tx, 'user_schedules', ownedBy(Rita, workingWeek(480)));
    await insertRows(tx, 'clients', clients);
    await insertRows(tx, 'invoices', ownedBy(Rita, invoices));
    await insertRows(tx, 'invoice_refunds', [
      {
        user_id: Rita,
        invoice_id: invoiceId(501),
        amount: 22,
        refunded_at: days.moment(-6, 0),
        status: 'succeeded',
      },
    ]);
    await insertRows(tx, 'jobs', [
      {
        user_id: Rita,
        client_id: clientId('Ivy Quinn'),
        assigned_to: Rita,
        service_type: 'Mowing',
        price: 55,
        duration_minutes: 30,
        scheduled_date: days.date(-4),
        status: 'completed',
        started_at: days.moment(-4, 60),
        completed_at: days.moment(-4, 90),
        payment_status: 'paid',
        paid_at: days.moment(-4, 95),
      },
    ]);
    await insertRows(tx, 'expenses', ownedBy(Rita, expensesOf(days)));
    await insertRows(tx, 'time_entries', [
      {
        business_id: Rita,
        user_id: Kit,
        scheduled_date: days.date(-3),
        clock_in: days.moment(-3, 60),
        clock_out: days.moment(-3, 180),
        source: 'crew',
      },
    ]);
  });
  setup.cards.accounts.setBalance(CARD_ACCOUNT, 0);

  return {
    ids,
    tzid,
    days,
    clientId,
    /** The id of the invoice with this number. */
    invoiceId,
    /** The recipient of Rita's notices, as the outbox shows it. */
    pushToken: PUSH_TOKEN,
    phoneOf: (member: Member) => demo.phoneOfUser(ids[member], tzid),
    /** Adds rows past row security. */
    add: <T extends TableName>(table: T, rows: NewRow<T>[]) => insertRows(setup.db, table, rows),
    /** The rows of a query, in which `$1` is the business. */
    query: async <Row extends object>(sql: string, ...more: unknown[]) =>
      (await setup.db.query<Row>(sql, [Rita, ...more])).rows,
  };
}

export type BookkeepingBusiness = Awaited<ReturnType<typeof bookkeepingBusiness>>;

function invoicesOf(clientId: (name: ClientName) => string, days: Days) {
  const invoice = (
    invoice_number: number,
    client: ClientName,
    amount: number,
    day: number,
    more: Partial<NewRow<'invoices'>> = {},
  ) => ({
    id: randomUUID(),
    client_id: clientId(client),
    invoice_number,
    status: 'sent' as const,
    share_token: randomUUID().replaceAll('-', ''),
    created_at: days.moment(day, 0),
    issue_date: days.date(day),
    due_date: days.date(day + 7),
    last_sent_at: days.moment(day, 5),
    sent_via: 'email',
    items: [{ id: 'primary', description: 'Mowing', price: amount }],
    total_amount: amount,
    net_amount: amount,
    gst_free: true,
    ...more,
  });
  const paid = (day: number, gst_amount: number) =>
    ({ status: 'paid', paid_at: days.moment(day, 0), gst_amount, gst_free: false }) as const;
  const byCard = { stripe_payment_intent_id: 'pi_finn', stripe_fee: 5, net_amount: 215 };
  return [
    invoice(501, 'Uma Voss', 110, -8, paid(-7, 10)),
    invoice(502, 'Finn Lowe', 220, -7, { ...paid(-6, 20), ...byCard }),
    invoice(601, 'Kim Hale', 165, -4),
    invoice(602, 'Toby Bell', 95, -4),
    invoice(603, 'Toby Moss', 95, -4),
    invoice(604, 'Pat Reed', 100, -4),
    invoice(605, 'Oak Strata', 70, -4),
    invoice(606, 'Oak Strata', 50, -4),
    invoice(607, 'Tess Carr', 75, -20),
  ];
}

const expensesOf = (days: Days): Omit<NewRow<'expenses'>, 'user_id'>[] => [
  {
    date_incurred: days.date(-5),
    description: 'Fuel',
    category: 'Fuel',
    amount: 33,
    gst_included: true,
    gst_code: 'gst',
    gst_amount: 3,
  },
  { date_incurred: days.date(-2), description: '=Odd', category: '=Odd', amount: 12, gst_code: 'gst_free' },
];

import { randomUUID } from 'node:crypto';
import { Temporal } from 'temporal-polyfill';
import { inTransaction } from '../../local/db.ts';
import { DEMO_PASSWORD } from '../../local/demo/businesses.ts';
import { createAccounts, createBusiness } from '../../local/demo/createBusiness.ts';
import { daysAround, type Days } from '../../local/demo/days.ts';
import { sharedSender } from '../../local/outside/sms.ts';
import { insertRows, type NewRow } from '../../local/rows.ts';
import { aClient, HOME_ADDRESS, morningZone, ownedBy, workingWeek } from './business.ts';
import type { Demo } from './demo.ts';

// A business with an item in each state of invoicing, for the journeys through its invoices, payments and quotes.

const CLIENTS = ['Abe', 'Bea', 'Cat', 'Dan', 'Eve', 'Fin', 'Gil', 'Hue', 'Ida', 'Jay'] as const;
type ClientName = (typeof CLIENTS)[number];

const CARD_ACCOUNT = 'acct_fay';
const OWNER = { email: 'fay@fays.example', full_name: 'Fay', role: 'admin' } as const;
const OFFICE = {
  email: 'oli@fays.example',
  full_name: 'Oli',
  role: 'office',
  can_see_finances: false,
  can_autopay: false,
} as const;

/**
 * Fay charges no tax, takes cards at her own cost, texts from the shared number and has 412.50 to pay out.
 * Oli, in her office, sees no finances and may not charge.
 *
 * - To invoice: Fin's visits of 70 and 50. His next is tomorrow.
 * - Owed: Abe 120 (2001, saved card), Bea 90 (2002, no e-mail address), Cat 75 (2003, without a visit).
 * - Paid: today Dan 60 by hand (2004) and Eve 110 by card (2005); 400 days ago Gil 200 without an invoice.
 * - Quotes: Hue's draft with a site visit (2101), Ida's expired one (2102), Jay's accepted one (2103).
 */
export async function paymentsBusiness(demo: Demo) {
  const setup = demo.backend.regions.AU;
  const tzid = morningZone();
  const days = daysAround(Temporal.Now.plainDateISO(tzid), tzid);
  const [Fay, Oli] = (await createAccounts(setup, [OWNER, OFFICE], DEMO_PASSWORD)) as [string, string];
  const ids = { Fay, Oli };
  const clients = CLIENTS.map((name, i) => ({
    ...aClient(Fay, name, i),
    ...(name === 'Abe' && { stripe_customer_id: 'cus_abe' }),
    ...(name === 'Bea' && { email: null }),
  }));
  const clientId = (name: ClientName) => clients[CLIENTS.indexOf(name)]!.id;
  const { invoices, jobs } = books(Fay, clientId, days);

  await inTransaction(setup.db, async (tx) => {
    await createBusiness(
      tx,
      {
        business_name: 'Fay’s Gardens',
        tzid,
        ...HOME_ADDRESS,
        is_gst_registered: false,
        invoice_setup_complete: true,
        stripe_account_id: CARD_ACCOUNT,
        stripe_onboarded: true,
        default_pass_fees: false,
      },
      [
        { ...OWNER, id: Fay },
        { ...OFFICE, id: Oli },
      ],
    );
    await insertRows(tx, 'user_schedules', ownedBy(Fay, workingWeek(480)));
    await insertRows(tx, 'sms_senders', [sharedSender(Fay, 'AU')]);
    await insertRows(tx, 'clients', clients);
    await insertRows(tx, 'payment_authorities', [
      {
        merchant_id: Fay,
        client_id: clientId('Abe'),
        brand: 'card',
        platform_customer_id: 'cus_abe',
        platform_payment_method_id: 'pm_abe',
      },
    ]);
    await insertRows(tx, 'invoices', invoices);
    await insertRows(tx, 'jobs', jobs);
  });
  setup.cards.accounts.setBalance(CARD_ACCOUNT, 41_250);

  return {
    ids,
    tzid,
    days,
    clientId,
    cardAccount: CARD_ACCOUNT,
    phoneOf: (member: keyof typeof ids) => demo.phoneOfUser(ids[member], tzid),
    /** The rows of a query, in which `$1` is the business. */
    query: async <Row extends object>(sql: string, ...more: unknown[]) =>
      (await setup.db.query<Row>(sql, [Fay, ...more])).rows,
  };
}

export type PaymentsBusiness = Awaited<ReturnType<typeof paymentsBusiness>>;

function books(user_id: string, clientId: (name: ClientName) => string, days: Days) {
  const invoices: NewRow<'invoices'>[] = [];
  const jobs: NewRow<'jobs'>[] = [];

  function visit(client: ClientName, day: number, price: number, more: Partial<NewRow<'jobs'>> = {}): void {
    const work = { service_type: 'Mowing', price, duration_minutes: 30, scheduled_date: days.date(day) };
    jobs.push({ user_id, client_id: clientId(client), assigned_to: user_id, ...work, ...more });
  }
  const done = (day: number) => ({ status: 'completed', completed_at: days.moment(day, 0) }) as const;

  /** An invoice or a quote of one line. Returns its id. */
  function paper(
    client: ClientName,
    invoice_number: number,
    [description, price]: [string, number],
    more: Partial<NewRow<'invoices'>>,
  ): string {
    const id = randomUUID();
    invoices.push({
      id,
      user_id,
      client_id: clientId(client),
      invoice_number,
      share_token: randomUUID().replaceAll('-', ''),
      items: [{ id: 'primary', description, price }],
      total_amount: price,
      net_amount: price,
      ...more,
    });
    return id;
  }
  const sent = (day: number, sent_via = 'email') =>
    ({
      status: 'sent',
      created_at: days.moment(day, 5),
      issue_date: days.date(day),
      last_sent_at: days.moment(day, 10),
      sent_via,
    }) as const;
  const owed = (day: number, channel?: string) => ({ ...sent(day, channel), due_date: days.date(day + 7) });

  function invoicedVisit(
    client: ClientName,
    number: number,
    day: number,
    price: number,
    invoice: Partial<NewRow<'invoices'>>,
  ): void {
    const invoice_id = paper(client, number, ['Mowing', price], invoice);
    const { paid_at } = invoice;
    visit(client, day, price, {
      ...done(day),
      invoice_id,
      payment_status: paid_at ? 'paid' : 'invoiced',
      paid_at: paid_at ?? null,
    });
  }
  const paidToday = (minute: number) =>
    ({ ...owed(0), status: 'paid', paid_at: days.moment(0, minute) }) as const;

  invoicedVisit('Abe', 2001, -1, 120, owed(-1));
  invoicedVisit('Bea', 2002, -2, 90, owed(-2, 'sms'));
  visit('Bea', 3, 90, { fixed_start_time: '10:00' });
  paper('Cat', 2003, ['Mulch', 75], owed(-3));
  invoicedVisit('Dan', 2004, 0, 60, paidToday(20));
  invoicedVisit('Eve', 2005, 0, 110, {
    ...paidToday(40),
    stripe_payment_intent_id: 'pi_eve',
    stripe_fee: 3.2,
  });
  visit('Fin', -1, 70, done(-1));
  visit('Fin', -2, 50, done(-2));
  visit('Fin', 1, 40);
  visit('Gil', -400, 200, { ...done(-400), payment_status: 'paid', paid_at: days.moment(-400, 10) });

  const draftId = paper('Hue', 2101, ['New lawn', 900], { type: 'quote', status: 'draft' });
  visit('Hue', 3, 0, { service_type: 'Site visit', quote_visit_id: draftId });
  paper('Ida', 2102, ['Deck wash', 300], {
    type: 'quote',
    ...sent(-15),
    valid_days: 14,
    valid_until: days.date(-1),
  });
  paper('Jay', 2103, ['Fence wash', 450], { type: 'quote', ...sent(-4), accepted_at: days.moment(-1, 0) });
  return { invoices, jobs };
}

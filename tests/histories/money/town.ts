import { AsyncLocalStorage } from 'node:async_hooks';
import type { Pool } from 'pg';
import type { Backend, Hosts } from '../../../local/backend.ts';
import { inTransaction } from '../../../local/db.ts';
import { routeOwnHosts } from '../../../local/http.ts';
import { sharedSender } from '../../../local/outside/sms.ts';
import type { Row } from '../../../local/rows.ts';
import { startSession } from '../../../local/auth/sessions.ts';
import { openCopy } from '../../support/copies.ts';
import { people } from '../../support/people.ts';
import { aClient, aJob, anInvoice } from '../../support/records.ts';
import { zoneAt } from '../../support/sms.ts';
import { insertRows } from '../../../local/rows.ts';
import type { Phone } from './phone';
import type { History } from './steps';

// A backend with the companies outside it, and the two phones of its business. Histories play in several towns side
// by side, and one after another in each.

const DEBITS = { AU: 'payto', US: 'us_bank_account' };
/** The numbers of Bea, who wants her invoices by text. */
export const MOBILES = { AU: '+61412555211', US: '+13035550142' };

const here = new AsyncLocalStorage<Town>();
export const currentTown = () => here.getStore()!;

/** Sends each history's requests to the backend of its own town. Returns a function that undoes this. */
export function connectTowns([first]: Town[]): () => void {
  const places = Object.keys(first!.backend.hosts);
  const hosts: Hosts = Object.fromEntries(
    places.map((place) => [
      place,
      async (request: Request) => {
        const town = currentTown();
        await town.passRequest();
        return town.serve(place, request);
      },
    ]),
  );
  return routeOwnHosts(hosts);
}

export class Town {
  readonly backend: Backend;
  /** The owner's and the office's. */
  readonly phones: readonly Phone[];
  /** Where the business of this history is. */
  country: History['country'] = 'AU';
  private waiting: { requests: number; run: () => Promise<unknown> } | null = null;
  private running: Promise<unknown> | undefined;
  private readonly served = new Set<Promise<Response>>();

  private readonly clearing: string;

  private constructor(backend: Backend, phones: readonly Phone[], clearing: string) {
    this.backend = backend;
    this.phones = phones;
    this.clearing = clearing;
  }

  static async open(phones: readonly Phone[]): Promise<Town> {
    const backend = await openCopy('business');
    for (const country of ['AU', 'US'] as const) {
      const { cards, db } = backend.regions[country];
      cards.events.hold();
      await insertRows(db, 'sms_senders', [sharedSender(people.owner.id, country)]);
      await db.query(
        `update profiles set stripe_account_id = 'acct_olive', stripe_onboarded = true, is_gst_registered = true,
           default_pass_fees = null, custom_tax_rate = case when country = 'US' then 8.25 end,
           phone = case when country = 'US' then '303 555 0100' else '0491 570 006' end
         where id = $1`,
        [people.owner.id],
      );
    }
    return new Town(backend, phones, await clearingOf(backend.regions.AU.db));
  }

  /** Calls `run` after so many requests. The next request waits for its end. */
  later(requests: number, run: () => Promise<unknown>): void {
    this.waiting = { requests, run };
  }

  async passRequest(): Promise<void> {
    const { waiting } = this;
    if (!waiting || waiting.requests--) return;
    this.waiting = null;
    this.running = waiting.run();
    await this.running;
  }

  async serve(place: string, request: Request): Promise<Response> {
    const response = this.backend.hosts[place]!(request);
    this.served.add(response);
    return response.finally(() => this.served.delete(response));
  }

  /** Cancels the planned task, or waits for its end if it has begun. */
  async calm(): Promise<void> {
    this.waiting = null;
    await this.running;
    this.running = undefined;
  }

  visit = <T>(task: () => Promise<T>): Promise<T> => here.run(this, task);

  get region() {
    return this.backend.regions[this.country];
  }

  async rows<T>(sql: string, ...values: unknown[]): Promise<T[]> {
    return (await this.region.db.query(sql, values)).rows as T[];
  }

  async business(): Promise<Row<'profiles'>> {
    const read = 'select to_json(profiles) as profile from profiles where id = $1';
    const [row] = await this.rows<{ profile: Row<'profiles'> }>(read, people.owner.id);
    return row!.profile;
  }

  /**
   * Creates three finished visits. More work is to be added to the first one's invoice. Ada has a saved card. Bea, the
   * third visit's client, has a bank account, which pays days later.
   */
  async begin(country: History['country']): Promise<Visit[]> {
    this.country = country;
    // A history that failed may have left tasks and faults behind.
    await this.calm().catch(() => {});
    this.backend.faults.reset();
    // On a busy machine, the backend may still serve requests that a phone has given up.
    await Promise.allSettled(this.served);
    const { banks, db } = this.region;
    // The processor recognises American businesses, and would show them the banks of earlier histories.
    for (const account of banks.accounts())
      banks.ledger.put({ ...account, holder: 'of an earlier history', is_ended: true });
    await inTransaction(db, (tx) => tx.query(this.clearing));
    // It is noon there: at night, messages to clients would wait for the morning.
    await db.query('update profiles set referral_fee_credits = 1, tzid = $1 where id = $2', [
      zoneAt(12),
      people.owner.id,
    ]);
    const [ada, bea] = [
      aClient({ name: 'Ada Fern', email: 'ada@clients.example' }),
      aClient({
        name: 'Bea Marsh',
        email: 'bea@clients.example',
        phone: MOBILES[country],
        invoice_delivery: 'sms',
      }),
    ];
    const visits = [ada, ada, bea].map((client, place) =>
      aJob({
        client_id: client.id,
        service_type: `Mowing ${place + 1}`,
        price: place < 2 ? 60 : 80,
        status: 'completed',
        completed_at: '2025-01-06T09:00:00Z',
        ...(place && { unit_line_items: [countedLine(place)] }),
      }),
    );
    const [first] = visits as [Visit];
    const invoice = anInvoice({
      client_id: ada.id,
      invoice_number: 1000,
      share_token: `token-${first.id}`,
      items: [{ description: first.service_type!, price: 60 }],
      sent_via: 'email',
      last_sent_at: '2025-01-06T09:00:00Z',
    });
    Object.assign(first, { invoice_id: invoice.id, payment_status: 'invoiced' });
    const { id: _id, ...like } = visits[1]!;
    const edging = { service_type: 'Edging', price: 25, unit_line_items: null };
    visits.push(aJob({ ...like, ...edging, bill_to_invoice_id: invoice.id }));
    await insertRows(db, 'clients', [ada, bea]);
    await insertRows(db, 'invoices', [invoice]);
    await insertRows(db, 'jobs', visits);
    await insertRows(
      db,
      'payment_authorities',
      [ada, bea].map((client, place) => ({
        merchant_id: people.owner.id,
        client_id: client.id,
        brand: place ? DEBITS[country] : 'card',
        platform_customer_id: `cus_${client.id}`,
        platform_payment_method_id: place ? 'pm_settles_later' : 'pm_card',
      })),
    );
    for (const [place, phone] of this.phones.entries()) {
      const person = place ? people.office : people.owner;
      phone.store.clear();
      phone.errors.length = 0;
      phone.late.length = 0;
      phone.fates = [];
      await phone.signIn(await startSession(this.region, person.id), people.owner.id, country);
      await phone.use(async (app) => {
        // The store was cleared, and signing in stores the region only if it changes.
        await app.setRegionConfig(app.bundledConfig(country));
        app.setCachedRole(person.role);
        app.setCachedCountry(country);
      });
    }
    return visits;
  }
}

/** The second and the third visit are charged by quantity. */
export const QUANTITIES = [null, 1.5, 0.5, null];

const countedLine = (place: number) => {
  const [quantity, total] = [QUANTITIES[place]!, place < 2 ? 60 : 80];
  return { description: `Mowing ${place + 1}`, quantity, unit: 'EA', unit_price: total / quantity, total };
};

/** The SQL that deletes what a history has left. Truncating the tables takes as long as playing a history. */
async function clearingOf(db: Pool): Promise<string> {
  const { rows } = await db.query<{ name: string }>(`
    with recursive tables (id) as (
      select unnest('{clients, sms_credits, sms_stops, bank_feed_connections, bank_holders, rate_hits, outside_events}'::regclass[])::oid
      union select conrelid from pg_constraint join tables on confrelid = tables.id where contype = 'f')
    select id::regclass::text as name from tables`);
  return ['set constraints all deferred', ...rows.map(({ name }) => `delete from ${name}`)].join(';');
}

export type Visit = Row<'jobs'>;

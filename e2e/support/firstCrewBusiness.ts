import { Temporal } from 'temporal-polyfill';
import { inTransaction } from '../../local/db.ts';
import { DEMO_PASSWORD } from '../../local/demo/businesses.ts';
import { createAccounts, createBusiness } from '../../local/demo/createBusiness.ts';
import { daysAround } from '../../local/demo/days.ts';
import { insertRows, type NewRow } from '../../local/rows.ts';
import { aClient, HOME_ADDRESS, HOME, morningZone, ownedBy, workingWeek } from './business.ts';
import type { Demo } from './demo.ts';

const EMAIL = 'joy@joys.example';

/** `north` and `east` are the client's distance from home, in kilometres. */
interface Visit {
  price: number;
  north: number;
  east: number;
  place: number;
}

/** These visits have no worker yet. They are 3 km from home, each in another direction. */
const UNASSIGNED = {
  Abe: { price: 40, north: 3, east: 0, place: 1 },
  Bea: { price: 50, north: 0, east: 3, place: 1 },
  Cal: { price: 60, north: -3, east: 0, place: 2 },
  Dot: { price: 70, north: 0, east: -3, place: 3 },
} satisfies Record<string, Visit>;
/** Joy's own: neighbours, 100 m apart and 5 km or more from all others. */
const JOYS = {
  Eve: { price: 45, north: 5, east: 5, place: 4 },
  Flo: { price: 45, north: 5, east: 5.1, place: 5 },
} satisfies Record<string, Visit>;
const VISITS = { ...UNASSIGNED, ...JOYS };
type ClientName = keyof typeof VISITS;
const CLIENTS = Object.keys(VISITS) as ClientName[];

/** The middle of a client's fence. */
const placeOf = (client: ClientName) => ({
  lat: HOME.lat + VISITS[client].north / 111.2,
  lng: HOME.lng + VISITS[client].east / 92.3,
});

/**
 * The first day with a crew. Joy works alone so far, and has six one-off visits of 30 minutes today. Eve and Flo are
 * hers; Abe, Bea, Cal and Dot have no worker yet. `hireKit` does what a journey would do on the Team screen.
 */
export async function firstCrewBusiness(demo: Demo) {
  const setup = demo.backend.regions.AU;
  const tzid = morningZone();
  const today = Temporal.Now.plainDateISO(tzid);
  const days = daysAround(today, tzid);
  const [Joy] = (await createAccounts(setup, [{ email: EMAIL }], DEMO_PASSWORD)) as [string];
  const clients = CLIENTS.map((name, i) => ({ ...aClient(Joy, name, i), ...placeOf(name) }));
  const jobs = CLIENTS.map((name, i) => ({
    client_id: clients[i]!.id,
    service_type: 'Mowing',
    price: VISITS[name].price,
    duration_minutes: 30,
    scheduled_date: days.date(0),
    sort_order: VISITS[name].place,
    assigned_to: name in JOYS ? Joy : null,
  }));

  await inTransaction(setup.db, async (tx) => {
    await createBusiness(
      tx,
      {
        business_name: 'Joy’s Gardens',
        tzid,
        default_start_time: '07:30',
        ...HOME_ADDRESS,
      },
      [{ id: Joy, full_name: 'Joy', email: EMAIL, role: 'admin', created_at: days.moment(-90, 0) }],
    );
    await insertRows(tx, 'user_schedules', ownedBy(Joy, workingWeek(480)));
    await insertRows(tx, 'clients', clients);
    await insertRows(tx, 'jobs', ownedBy(Joy, jobs));
  });

  return {
    Joy,
    /** The crew signs in with this address too. */
    email: EMAIL,
    tzid,
    today,
    days,
    placeOf,
    /** The rows of a query, in which `$1` is the business. */
    query: async <Row extends object>(sql: string, ...more: unknown[]) =>
      (await setup.db.query<Row>(sql, [Joy, ...more])).rows,
    /** Adds Kit to the crew, at 30 an hour, and gives him the four visits without a worker. Returns his id. */
    async hireKit(membership: Partial<NewRow<'business_members'>> = {}): Promise<string> {
      const kit = { full_name: 'Kit', email: 'kit@joys.example' };
      const [Kit] = (await createAccounts(setup, [kit], 'kit-pass-1')) as [string];
      await insertRows(setup.db, 'profiles', [{ id: Kit, ...kit }]);
      await insertRows(setup.db, 'business_members', [
        {
          business_id: Joy,
          user_id: Kit,
          role: 'operator',
          display_name: 'Kit',
          hourly_rate: 30,
          ...membership,
        },
      ]);
      await setup.db.query('update jobs set assigned_to = $1 where user_id = $2 and assigned_to is null', [
        Kit,
        Joy,
      ]);
      return Kit;
    },
  };
}

export type FirstCrewBusiness = Awaited<ReturnType<typeof firstCrewBusiness>>;

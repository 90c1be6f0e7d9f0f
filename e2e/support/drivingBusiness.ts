import { Temporal } from 'temporal-polyfill';
import { inTransaction } from '../../local/db.ts';
import { DEMO_PASSWORD } from '../../local/demo/businesses.ts';
import { createAccounts, createBusiness, type Person } from '../../local/demo/createBusiness.ts';
import { daysAround } from '../../local/demo/days.ts';
import { insertRows, type NewRow } from '../../local/rows.ts';
import { aClient, HOME_ADDRESS, HOME, morningZone, ownedBy } from './business.ts';
import type { Demo } from './demo.ts';
import { publishMileageRates } from './mileage.ts';
import type { Place } from './phone.ts';

const PEOPLE = {
  Dee: { role: 'admin' },
  Kit: { role: 'operator' },
  Lou: { role: 'office', can_see_pay: false, can_see_finances: false },
} satisfies Record<string, Partial<Person>>;
type Member = keyof typeof PEOPLE;

/** How many kilometres the clients live to the east of home */
const CLIENTS = { Fay: 8, 'Tool Shed': 12, Hugo: 16, Ines: 20, Jon: 23 };
type ClientName = keyof typeof CLIENTS;

/** The shed lies 500 m north of the others' road. */
export const placeOf = (client: ClientName): Place => ({
  lat: HOME.lat + (client === 'Tool Shed' ? 0.5 / 111.195 : 0),
  lng: HOME.lng + CLIENTS[client] / (111.195 * Math.cos((HOME.lat * Math.PI) / 180)),
});

/**
 * Dee mows for Fay and Hugo today. Ten days ago she did so too, and Kit, of her crew, for Ines and Jon. Lou, in the
 * office, doesn't see the finances.
 */
export async function drivingBusiness(demo: Demo) {
  const setup = demo.backend.regions.AU;
  const tzid = morningZone();
  const today = Temporal.Now.plainDateISO(tzid);
  const days = daysAround(today, tzid);
  const people = Object.entries(PEOPLE).map(([full_name, rights]) => ({
    email: `${full_name.toLowerCase()}@dees.example`,
    full_name,
    ...rights,
  }));
  const [Dee, Kit, Lou] = (await createAccounts(setup, people, DEMO_PASSWORD)) as [string, string, string];
  const ids: Record<Member, string> = { Dee, Kit, Lou };
  const clients = (Object.keys(CLIENTS) as ClientName[]).map((name, i) => ({
    ...aClient(Dee, name, i),
    ...placeOf(name),
  }));

  const visit = (day: number, client: ClientName, assigned_to: string, more: Partial<NewRow<'jobs'>>) => ({
    client_id: clients.find(({ name }) => name === client)!.id,
    service_type: 'Mowing',
    price: 60,
    duration_minutes: 30,
    scheduled_date: days.date(day),
    assigned_to,
    ...more,
  });
  /** A finished visit of ten days ago. `from` and `to` are minutes after seven. */
  const done = (client: ClientName, worker: string, sort_order: number, from: number, to: number) =>
    visit(-10, client, worker, {
      sort_order,
      status: 'completed',
      started_at: days.moment(-10, from),
      completed_at: days.moment(-10, to),
    });

  await inTransaction(setup.db, async (tx) => {
    await createBusiness(
      tx,
      {
        business_name: 'Dee’s Lawns',
        tzid,
        default_start_time: '07:30',
        ...HOME_ADDRESS,
      },
      people.map((person, i) => ({
        ...person,
        id: ids[person.full_name as Member],
        created_at: days.moment(-90, i),
      })),
    );
    await insertRows(tx, 'clients', clients);
    await insertRows(
      tx,
      'jobs',
      ownedBy(Dee, [
        visit(0, 'Fay', Dee, { sort_order: 1 }),
        visit(0, 'Hugo', Dee, { sort_order: 2 }),
        done('Fay', Dee, 1, 60, 120),
        done('Hugo', Dee, 2, 150, 180),
        done('Ines', Kit, 1, 60, 90),
        done('Jon', Kit, 2, 120, 150),
      ]),
    );
    await publishMileageRates(tx, today);
  });

  return {
    ids,
    tzid,
    today,
    days,
    /** Dee's, at six in the morning, at home */
    deesPhone: (isOfferedMileage = false) =>
      demo.phoneOfUser(Dee, tzid, 'AU', { time: '06:00', place: HOME, isOfferedMileage }),
    phoneOf: (member: Member) => demo.phoneOfUser(ids[member], tzid),
    /** The rows of a query, in which `$1` is the business. */
    query: async <Row extends object>(sql: string, ...more: unknown[]) =>
      (await setup.db.query<Row>(sql, [Dee, ...more])).rows,
  };
}

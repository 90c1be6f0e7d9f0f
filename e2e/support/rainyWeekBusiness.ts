import { Temporal } from 'temporal-polyfill';
import { inTransaction } from '../../local/db.ts';
import { DEMO_PASSWORD } from '../../local/demo/businesses.ts';
import { createAccounts, createBusiness } from '../../local/demo/createBusiness.ts';
import { daysAround } from '../../local/demo/days.ts';
import { insertRows, type NewRow } from '../../local/rows.ts';
import { aClient, HOME_ADDRESS, morningZone, ownedBy, workingWeek } from './business.ts';
import type { Demo } from './demo.ts';

const PEOPLE = [
  { full_name: 'Bea', email: 'bea@beas.example', role: 'admin' },
  { full_name: 'Al', email: 'al@beas.example', role: 'operator' },
  { full_name: 'Dot', email: 'dot@beas.example', role: 'office' },
] as const;

/**
 * A week that rain can upset, with 300 minutes a day. The day after tomorrow is off. Ned's visit was left over
 * yesterday. Today Bea has Ada, Ben and Cal (weekly), Al has Eve and Fay, and Guy has no worker. Tomorrow is nearly
 * full with Gil, Hana and Ian (locked at 13:00), and Ida is in three days.
 */
export async function rainyWeekBusiness(demo: Demo) {
  const setup = demo.backend.regions.AU;
  const tzid = morningZone();
  const today = Temporal.Now.plainDateISO(tzid);
  const days = daysAround(today, tzid);
  const ids = await createAccounts(setup, [...PEOPLE], DEMO_PASSWORD);
  const [Bea, Al, Dot] = ids as [string, string, string];
  const visits: [client: string, day: number, minutes: number, more?: Partial<NewRow<'jobs'>>][] = [
    ['Ned', -1, 30],
    ['Ada', 0, 60],
    ['Ben', 0, 60],
    ['Cal', 0, 60, { frequency: 'Weekly', visit_number: 1 }],
    ['Eve', 0, 30, { assigned_to: Al }],
    ['Fay', 0, 30, { assigned_to: Al }],
    ['Guy', 0, 30, { assigned_to: null }],
    ['Gil', 1, 90],
    ['Hana', 1, 90],
    ['Ian', 1, 90, { fixed_start_time: '13:00' }],
    ['Ida', 3, 60],
  ];
  const clients = visits.map(([name], i) => aClient(Bea, name, i));
  const jobs = visits.map(([, day, duration_minutes, more], i) => ({
    client_id: clients[i]!.id,
    service_type: 'Mowing',
    price: 60,
    duration_minutes,
    scheduled_date: days.date(day),
    sort_order: i + 1,
    assigned_to: Bea,
    ...more,
  }));
  const dayOff = today.add({ days: 2 }).dayOfWeek % 7;

  await inTransaction(setup.db, async (tx) => {
    await createBusiness(
      tx,
      {
        business_name: 'Bea’s Gardens',
        tzid,
        default_start_time: '07:30',
        ...HOME_ADDRESS,
      },
      PEOPLE.map((person, i) => ({ ...person, id: ids[i]!, created_at: days.moment(-90, i) })),
    );
    await insertRows(tx, 'user_schedules', ownedBy(Bea, workingWeek(300, dayOff)));
    await insertRows(tx, 'clients', clients);
    await insertRows(tx, 'jobs', ownedBy(Bea, jobs));
  });

  return {
    id: Bea,
    today,
    phone: () => demo.phoneOfUser(Bea, tzid),
    officePhone: () => demo.phoneOfUser(Dot, tzid),
    /** The workers of the client's first visit in the backend, such as "Bea + Al". */
    async crewOf(client: string): Promise<string> {
      const { rows } = await setup.db.query<{ crew: (string | null)[] }>(
        `select array[assigned_to, helper_id] as crew from jobs join clients on clients.id = client_id
         where jobs.user_id = $1 and name = $2 order by scheduled_date`,
        [Bea, client],
      );
      return rows[0]!.crew.flatMap((id) => (id ? PEOPLE[ids.indexOf(id)]!.full_name : [])).join(' + ');
    },
    /** The clients that the backend has `day` days from today, in the run's order. */
    async clientsOn(day: number): Promise<string> {
      const { rows } = await setup.db.query<{ name: string }>(
        `select name from jobs join clients on clients.id = client_id
         where jobs.user_id = $1 and scheduled_date = $2 and jobs.archived is not true order by sort_order`,
        [Bea, days.date(day)],
      );
      return rows.map(({ name }) => name).join(' ');
    },
  };
}

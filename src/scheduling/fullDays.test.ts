import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { day, visitsOf } from '../../supabase/tests/visits';
import { freshBackend } from '../../tests/support/backend';
import { people } from '../../tests/support/people';
import { aClient, aJob } from '../../tests/support/records';
import { home, kmNorth } from '../../tests/support/runs';
import type { FrequencyChangeBook } from '../bulk/frequency/types';
import { USUAL_DAY_MINUTES } from './capacity';
import { getOrvaneOverflowMins, getOrvaneTightRadius } from './clusters';
import { getRunWorkload } from './runWorkload';

const backend = freshBackend();
const NOWHERE = { lat: 0, lng: 0 };

/**
 * Books a weekly series. Its next visit is due on a day with these jobs and `length` working minutes. Returns the day
 * that this visit gets.
 */
async function bookNext(
  clients: ReturnType<typeof aClient>[],
  minutes: (number | null)[],
  length: number | null,
) {
  const { db } = backend.regions.AU;
  await db.query('delete from jobs');
  await db.query('update user_schedules set max_minutes = $1 where day_of_week = $2', [
    length,
    new Date(day(10)).getUTCDay(),
  ]);
  const series = { scheduled_date: day(3), frequency: 'Weekly', end_after_visits: 2 };
  const jobs = clients.map(({ id }, place) =>
    aJob({ client_id: id, duration_minutes: minutes[place], sort_order: place, scheduled_date: day(10) }),
  );
  await backend.insert('jobs', [...jobs.slice(1), { ...jobs[0]!, ...series }]);
  return (await visitsOf(db, clients[0]!.id))[1]!.scheduled_date;
}

const km = fc.option(fc.integer({ min: -300, max: 300 }).map((tenths) => tenths / 10));
const runs = fc.array(fc.tuple(km, fc.constantFrom(null, 0, 20, 45, 90)), { minLength: 1, maxLength: 7 });

test('the server finds room on a day by the same minutes as the app', async () => {
  const week = Array.from({ length: 7 }, (_, day_of_week) => ({ day_of_week, max_minutes: 10_000 }));
  await backend.insert(
    'user_schedules',
    week.map((row) => ({ user_id: people.owner.id, ...row })),
  );

  const property = fc.asyncProperty(fc.constantFrom(home, NOWHERE), runs, async (base, run) => {
    await backend.regions.AU.db.query(
      'update profiles set auto_clustering_enabled = true, home_lat = $1, home_lng = $2',
      [base.lat, base.lng],
    );
    const places = run.map(([away]) => (away === null ? NOWHERE : kmNorth(away)));
    const clients = places.map((place) => aClient({ address_text: 'Here', ...place }));
    await backend.insert('clients', clients);

    const [visit, ...others] = run.map(([, duration_minutes], place) => ({
      id: String(place),
      duration_minutes,
      ...places[place],
    }));
    const totals = run.map((_, place) => {
      const stops = others.toSpliced(place, 0, visit!);
      return getRunWorkload(
        stops.map((stop, sort_order) => ({ ...stop, sort_order })),
        base,
      ).totalMinutes;
    });
    const [[away], ...rest] = run as [(typeof run)[0], ...typeof run];
    const isNear = rest.some(
      ([other]) => away !== null && other !== null && Math.abs(away - other) < getOrvaneTightRadius(),
    );
    const needed = Math.min(...totals) - (isNear ? getOrvaneOverflowMins() : 0);

    const minutes = run.map(([, duration]) => duration);
    expect(await bookNext(clients, minutes, needed)).toBe(day(10));
    expect(await bookNext(clients, minutes, needed - 1)).toBe(day(11));
  });
  await fc.assert(property, { numRuns: 25, seed: 1 });
});

test('a weekday without a length has the usual one for both', async () => {
  await backend.regions.AU.db.query('update profiles set auto_clustering_enabled = true, home_lat = null');
  const client = aClient({ address_text: 'Here', ...NOWHERE });
  await backend.insert('clients', [client]);
  const drive = getRunWorkload([{ id: '', duration_minutes: 60 }], NOWHERE).totalMinutes - 60;
  const longest = USUAL_DAY_MINUTES - drive;
  expect(await bookNext([client], [longest], null)).toBe(day(10));
  expect(await bookNext([client], [longest + 1], null)).toBe(day(11));

  // When a frequency changes, the app plans with these working days.
  const app = await backend.clientFor('owner');
  const { data: book } = await app.rpc('frequency_change_candidates').throwOnError();
  const ofWeekday = { dow: new Date(day(10)).getUTCDay(), max_minutes: USUAL_DAY_MINUTES };
  expect((book as unknown as FrequencyChangeBook).schedules).toContainEqual({ ...ofWeekday, active: true });
});

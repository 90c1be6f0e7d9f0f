import { Temporal } from 'temporal-polyfill';
import { expect, test } from 'vitest';
import { freshBackend } from '../../tests/support/backend.ts';
import { aClient } from '../../tests/support/records.ts';
import { businesses, DEMO_PASSWORD } from './businesses.ts';
import { loadDemo } from './loadDemo.ts';

const backend = freshBackend();

test('the demo is made anew on a later day of its zone, and no sooner', async () => {
  const setup = backend.regions.AU;
  const clientNames = async () => {
    const { rows } = await setup.db.query<{ name: string }>('select name from clients order by name');
    return rows.map((row) => row.name);
  };
  await backend.insert('clients', [aClient({ name: 'Client of somebody else' })]);

  await loadDemo(setup, Temporal.Instant.from('2099-04-09T14:00Z')); // midnight in Brisbane
  const asLoaded = await clientNames();
  await setup.db.query(`update clients set name = 'Changed' where name = 'Harold Finch'`);

  await loadDemo(setup, Temporal.Instant.from('2099-04-10T13:59Z'));
  expect(await clientNames()).toContain('Changed');

  await loadDemo(setup, Temporal.Instant.from('2099-04-10T14:00Z'));
  expect(await clientNames()).toEqual(asLoaded);
  expect(asLoaded).toContain('Client of somebody else');
});

test.each(['AU', 'US', 'UK'] as const)(
  'every demo login of %s opens the demo business, with work for today',
  async (region) => {
    await loadDemo(backend.regions[region]);
    const { business, people } = businesses[region];
    const today = Temporal.Now.plainDateISO(business.tzid).toString();
    for (const { email, is_active } of people) {
      const app = await backend.clientFor('nobody', region);
      const { error } = await app.auth.signInWithPassword({ email, password: DEMO_PASSWORD });
      expect(error).toBeNull();
      const { data } = await app.from('profiles').select('business_name').not('business_name', 'is', null);
      expect(data).toHaveLength(is_active === false ? 0 : 1);
      const run = await app.from('jobs').select('status').eq('scheduled_date', today).throwOnError();
      expect(run.data.some((job) => job.status === 'pending')).toBe(is_active !== false);
    }
  },
);

import { Temporal } from 'temporal-polyfill';
import { expect, test } from 'vitest';
import { freshBackend } from '../../tests/support/backend.ts';
import { aClient } from '../../tests/support/records.ts';
import { BOOKINGS } from './bookings.ts';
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
  'every demo login of %s opens the demo business, with today’s run in order',
  async (region) => {
    await loadDemo(backend.regions[region]);
    const { business, people } = businesses[region];
    const today = Temporal.Now.plainDateISO(business.tzid).toString();
    for (const { email, is_active } of people) {
      const app = await backend.clientFor('nobody', region);
      const { error } = await app.auth.signInWithPassword({ email, password: DEMO_PASSWORD });
      expect(error).toBeNull();
      const { data } = await app.from('businesses').select('business_name');
      expect(data).toHaveLength(is_active === false ? 0 : 1);
      const run = await app.from('jobs').select('status').eq('scheduled_date', today).throwOnError();
      expect(run.data.some((job) => job.status === 'pending')).toBe(is_active !== false);
    }
    const { rows } = await backend.regions[region].db.query<{ name: string }>(
      'select name from jobs join clients on clients.id = client_id where scheduled_date = $1 order by sort_order',
      [today],
    );
    const booked = BOOKINGS[region].filter(({ day }) => day === 0);
    expect(rows.map(({ name }) => name)).toEqual(booked.map(({ client }) => client));
  },
);

test('the demo owner has a receipt to check, which opens, and a request for other hours', async () => {
  await loadDemo(backend.regions.AU);
  const app = await backend.clientFor('nobody');
  const { email } = businesses.AU.people[0]!;
  const { data } = await app.auth.signInWithPassword({ email, password: DEMO_PASSWORD });
  const { data: held } = await app.from('expenses').select('receipt_url').eq('needs_review', true).single();
  const file = await app.storage.from('expense-receipts').download(held!.receipt_url!);
  expect(await file.data?.text()).toContain('Blade set');
  const p_business_id = data.user!.id;
  const asked = await app.rpc('hours_requests', {
    p_business_id,
    p_status: 'pending',
    p_after: null,
    p_limit: 5,
  });
  expect(asked.data).toMatchObject([{ worker_name: 'Jai Coleman', reason: 'Loaded the truck first' }]);
});

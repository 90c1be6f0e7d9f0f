import { once } from 'node:events';
import { afterEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../tests/support/backend.ts';
import { isDue, runCronJobs, sendRequests, storeSecrets } from './scheduler.ts';

const backend = freshBackend();
afterEach(() => vi.restoreAllMocks());

test.each([
  ['* * * * *', '2026-03-04T05:06:59Z', true],
  ['*/15 * * * *', '2026-03-04T05:45:00Z', true],
  ['*/15 * * * *', '2026-03-04T05:46:00Z', false],
  ['5-20/5,59 3 * * *', '2026-03-04T03:20:00Z', true],
  ['5-20/5,59 3 * * *', '2026-03-04T03:25:00Z', false],
  ['0 0 */2 * *', '2026-03-31T00:00:00Z', true],
  ['0 0 1 */3 *', '2026-04-01T00:00:00Z', true],
  ['0 8 * * 1-5', '2026-03-08T08:00:00Z', false],
  ['0 8 * * 7', '2026-03-08T08:00:00Z', true],
  ['0 0 1 * 1', '2026-03-09T00:00:00Z', true], // a Monday, though not the 1st
  ['0 0 1 * *', '2026-03-09T00:00:00Z', false],
])('%s at %s: %s', (schedule, at, expected) => {
  expect(isDue(schedule, new Date(at))).toBe(expected);
});

test('a scheduled job calls a function of its region, and one that fails stops no other', async () => {
  const setup = backend.regions.US;
  const failure = vi.spyOn(console, 'error').mockImplementation(() => {});
  const received: string[] = [];
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (input, init) => {
    const request = new Request(input, init);
    received.push(
      [request.method, request.url, request.headers.get('apikey'), await request.text()].join(' '),
    );
    return new Response(null);
  });

  await storeSecrets(setup);
  await storeSecrets(setup); // at the next start
  await setup.db.query(`
    select cron.schedule('broken', '0 6 * * *', 'select 1 / 0');
    select cron.schedule('reminders', '0 7 * * *', 'select 1');
    select cron.schedule('reminders', '0 6 * * *', $$
      select net.http_post(
        url := (select decrypted_secret from vault.decrypted_secrets where name = 'project_url') || '/functions/v1/remind',
        headers := json_build_object('apikey',
          (select decrypted_secret from vault.decrypted_secrets where name = 'secret_key'))::jsonb,
        body := '{"days": 3}', params := '{"at": "6 & 7"}')
    $$)`);
  await runCronJobs(setup, new Date('2026-03-04T07:00:00Z'));
  await runCronJobs(setup, new Date('2026-03-04T06:00:20Z'));
  await sendRequests(setup);
  await sendRequests(setup);

  const address = 'http://localhost:4602/functions/v1/remind?at=6+%26+7';
  expect(received).toEqual([`POST ${address} ${setup.keys.serviceRoleKey} {"days":3}`]);
  expect(failure.mock.calls).toEqual([['The scheduled job broken failed in US: division by zero']]);
});

test('the calls of the database wait until each one before has an answer or no time left', async () => {
  const setup = backend.regions.UK;
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const order: string[] = [];
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (input, init) => {
    const { pathname } = new URL(input as URL);
    order.push(pathname);
    if (pathname === '/slow') await once(init!.signal!, 'abort').then(() => order.push('given up'));
    return new Response(null);
  });
  const call = (name: string) =>
    setup.db.query('select net.http_post($1, timeout_milliseconds := 100)', [
      `http://localhost:4603/${name}`,
    ]);
  await call('slow');
  for (const name of ['next', 'last']) {
    await sendRequests(setup);
    await call(name);
  }
  await sendRequests(setup);
  expect(order).toEqual(['/slow', 'given up', '/next', '/last']);
});

test('a schedule that the hosted service would refuse is refused here', async () => {
  const { db } = backend.regions.AU;
  await expect(db.query(`select cron.schedule('odd', 'every day', 'select 1')`)).rejects.toThrow(
    'invalid schedule',
  );
  await expect(db.query(`select cron.unschedule('unknown')`)).rejects.toThrow('could not find valid entry');
});

test('no minute starts more scheduled jobs than the hosted service advises to run at once', async () => {
  const { rows: jobs } = await backend.regions.UK.db.query('select jobname, schedule from cron.job');
  const minutes = Array.from({ length: 24 * 60 }, (_, minute) => new Date(Date.UTC(2026, 2, 2, 0, minute)));
  const started = minutes.map((at) => jobs.filter(({ schedule }) => isDue(schedule, at)));
  expect(started.filter(({ length }) => length > 8)).toEqual([]);
});

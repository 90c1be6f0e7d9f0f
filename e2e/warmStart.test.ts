import type { Request } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import { addressOf } from '../local/addresses.ts';
import { freshDemo } from './support/demo.ts';
import { tab } from './support/home.ts';
import type { Phone } from './support/phone.ts';

const demo = freshDemo();

// For members who have written to support, each start also asks for replies.
beforeEach(() =>
  demo.backend.regions.AU.db.query(
    'insert into support_threads (business_id, user_id) select business_id, user_id from business_members',
  ),
);

/** On a slow line, the first tap waits for all these requests. If a feature needs more at the start, save others. */
const MOST_REQUESTS = 45;
/** Screens that open just after the app's start may load again 2 seconds later. This is longer. */
const QUIET_MS = 3000;

/** The log is sent in batches: usually two at a start, more on a busy machine. They count as two. */
const LOG_BATCHES = 2;

/** Waits by the page's own timers, which a busy machine delays like the app's. */
const quiet = (phone: Phone) =>
  phone.evaluate((ms) => new Promise((resolve) => setTimeout(resolve, ms)), QUIET_MS);

/** Starts the app again, and lists what it asks of the backend until it falls quiet. */
async function restart(phone: Phone, isThere = tab(phone, /^Pending \([1-9]/)): Promise<string[]> {
  const asked: string[] = [];
  const open = new Set<Request>();
  await phone.goto('about:blank');
  phone.on('request', (request) => {
    const { origin, pathname } = new URL(request.url());
    if (origin === addressOf('app') || pathname.endsWith('/log-events')) return;
    asked.push(`${request.method()} ${pathname}`);
    open.add(request);
  });
  phone.on('requestfinished', (request) => open.delete(request));
  phone.on('requestfailed', (request) => open.delete(request));

  await phone.goto(addressOf('app'));
  await isThere.waitFor();
  let seen;
  do {
    await expect.poll(() => open.size).toBe(0);
    seen = asked.length;
    await quiet(phone);
  } while (asked.length > seen);
  return asked.toSorted();
}

/** Once an hour the phone catches up with the mileage log, well after a start. */
async function logCaughtUp(phone: Phone): Promise<void> {
  await expect
    .poll(() => demo.backend.faults.requests({ path: '/rest/v1/mileage_rates' }).length, { timeout: 30_000 })
    .toBeGreaterThan(0);
  // If this were cut short, the phone would ask again at a later start.
  await quiet(phone);
}

/** Books more jobs until the demo's today has 40 to do. */
async function fillTheDay(): Promise<void> {
  await demo.backend.regions.AU.db.query(`
    with today as (
      select jobs.* from jobs join profiles on profiles.id = jobs.user_id
      where scheduled_date = (now() at time zone tzid)::date and status = 'pending' and not archived
    )
    insert into jobs (user_id, client_id, service_type, price, duration_minutes, scheduled_date, sort_order)
    select user_id, client_id, 'Mowing', 50, 10, scheduled_date, 100 + place
    from (select * from today limit 1) one, generate_series(1, 40 - (select count(*) from today)) place`);
}

test.each(['owner', 'office'])(
  'a warm start asks once, for 40 jobs as for a usual day: %s',
  async (login) => {
    const phone = await demo.phoneOf(login);
    await logCaughtUp(phone);
    await restart(phone); // fills the phone's copy
    const usual = await restart(phone);
    expect(usual.length + LOG_BATCHES, usual.join('\n')).toBeLessThanOrEqual(MOST_REQUESTS);

    await fillTheDay();
    await restart(phone); // the phone's copy gets them
    await tab(phone, 'Pending (40)').waitFor();
    const busy = await restart(phone);
    expect(busy).toEqual(usual);
  },
);

test('a crew member’s warm start asks as much for 40 jobs as for a usual day', async () => {
  const phone = await demo.phoneOf('crew');
  const progress = phone.getByText(/^\d+\/\d+ done/);
  // Each card shows its own photos.
  const warmStart = async () =>
    (await restart(phone, progress)).filter((request) => !request.endsWith('/job_photos'));
  await warmStart();
  const usual = await warmStart();
  expect(usual.length + LOG_BATCHES, usual.join('\n')).toBeLessThanOrEqual(MOST_REQUESTS);

  await fillTheDay();
  await demo.backend.regions.AU.db.query(`
    update jobs set assigned_to = crew.user_id
    from business_members crew join profiles on profiles.id = crew.business_id
    where jobs.user_id = crew.business_id and crew.display_name like 'Jai%'
      and scheduled_date = (now() at time zone tzid)::date`);
  await warmStart();
  await phone.getByText(/\/4\d done/).waitFor();
  expect(await warmStart()).toEqual(usual);
});

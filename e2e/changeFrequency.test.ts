/*
 * Changes the rhythm of three repeating jobs from two weeks to four, and then puts them back. The
 * change is started in the app but completed by scheduled work on the backend, which the test runs
 * by hand. `dueIn` reads the database directly, so the schedule is checked apart from what the
 * sheets say. At the end the sheet is opened once more, to see that the outcome is remembered.
 */
import { expect, test } from 'vitest';
import { runCronJobs, sendRequests, storeSecrets } from '../local/scheduler.ts';
import { aClient } from './support/business.ts';
import { fromMenu } from './support/clientList.ts';
import { freshDemo } from './support/demo.ts';
import { button, sees, sheet, untilSheetsSettled } from './support/fingers.ts';
import { planTheDay, untilRunShown } from './support/home.ts';
import { usualBusiness } from './support/usualBusiness.ts';

const demo = freshDemo();

/** Jim, Kay and Lou are fortnightly and were done three days ago, so they are next due in eleven days. */
async function withFortnightlyClients() {
  const sam = await usualBusiness(demo);
  const clients = ['Jim', 'Kay', 'Lou'].map((name, i) => aClient(sam.ids.Sam, name, 20 + i));
  await sam.add('clients', clients);
  // Just the finished visits are added here. The next ones, on day -3 + 14 = 11, come from the
  // backend, and the test makes sure of them before it opens the app.
  await sam.add(
    'jobs',
    clients.map(({ id, user_id }) => ({
      user_id,
      client_id: id,
      assigned_to: user_id,
      service_type: 'Mowing',
      price: 60,
      duration_minutes: 60,
      frequency: 'Fortnightly',
      visit_number: 1,
      scheduled_date: sam.days.date(-3),
      status: 'completed' as const,
      completed_at: sam.days.moment(-3, 0),
    })),
  );
  async function dueIn(days: number): Promise<string> {
    // `sam.query` fills in `$1` by itself, so the date is `$2`. The test on `archived` lets null
    // through as well as false. A day without jobs gives an empty text.
    const rows = await sam.query<{ name: string }>(
      `select name from jobs join clients on clients.id = client_id
       where jobs.user_id = $1 and scheduled_date = $2 and jobs.archived is not true order by name`,
      sam.days.date(days),
    );
    return rows.map(({ name }) => name).join(' ');
  }
  return { sam, dueIn };
}

test('a change carries on after its sheet is closed, and can be put back', async () => {
  const { sam, dueIn } = await withFortnightlyClients();
  expect(await dueIn(11)).toBe('Jim Kay Lou');
  const phone = await sam.phoneOf('Sam');
  await untilRunShown(phone);

  await planTheDay(phone, /^Change frequency/);
  await button(phone, 'Every 2 weeks · 3').tap();
  await button(sheet(phone), 'Next').tap();
  await button(phone, 'Every 4 weeks · Suggested').tap();
  await button(phone, 'Check change').tap();
  // Four weeks from day -3 is day 25 instead of day 11, so all three visits count as later.
  await sees(phone, 'Next visits: 0 earlier, 0 same date, 3 later');

  const start = { method: 'POST', path: '/rest/v1/rpc/start_frequency_change' };
  // The request is held until `release`, so the sheet is closed while the answer is still open.
  // The change must neither be lost nor turn into a draft.
  const waiting = demo.backend.faults.next(start, 'stall');
  await button(phone, 'Change 3 repeating jobs').tap();
  await button(sheet(phone), 'Close').tap();
  await untilSheetsSettled(phone);
  expect(await phone.getByText('Draft saved').count()).toBe(0);
  waiting.release();
  // There is no status to read until the request has been recorded and answered, hence the `?.`
  // and the poll.
  await expect.poll(() => demo.backend.faults.requests(start)[0]?.status).toBe(200);

  const server = demo.backend.regions.AU;
  // The order matters: the secrets are in place before the scheduled jobs run, and the requests
  // are sent after those jobs.
  await storeSecrets(server);
  await runCronJobs(server, new Date());
  await sendRequests(server);
  await expect.poll(() => dueIn(11)).toBe('');

  await fromMenu(phone, 'Clients');
  await button(phone, 'Change frequency').tap();
  await sees(phone, '3 repeating jobs changed');
  await button(phone, 'Put back').tap();
  await sees(phone, 'Put these jobs back?');
  // The button before had the same name. Waiting for the sheets to settle, and looking in the
  // sheet alone, makes sure that the tap confirms the question.
  await untilSheetsSettled(phone);
  await button(sheet(phone), 'Put back').tap();
  await sees(phone, '3 jobs put back');
  expect(await dueIn(11)).toBe('Jim Kay Lou');

  await button(sheet(phone), 'Done').tap();
  await untilSheetsSettled(phone);
  await button(phone, 'Change frequency').tap();
  await sheet(phone).getByText('See / Put back').tap();
  await sees(phone, '3 jobs put back');
});

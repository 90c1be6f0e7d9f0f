/*
 * Tests the sheet that sums up the day and leads on to what is still open. The setup opens it for
 * Dana before each test, so a test that needs the screen behind it closes it first. Changes made
 * from the sheet, such as marking a visit done or an invoice paid, must show in the database and
 * in the sheet's own rows. One test cuts the requests for data, to check that a failure isn't
 * reported as a finished day.
 */
import { beforeEach, expect, test } from 'vitest';
import { seasonalBusiness, type SeasonalBusiness } from './support/seasonalBusiness.ts';
import { freshDemo } from './support/demo.ts';
import { button, drag, sees, sheet } from './support/fingers.ts';
import { expectListed, tab } from './support/home.ts';
import type { Phone } from './support/phone.ts';

const demo = freshDemo();
let dana: SeasonalBusiness;
let phone: Phone;

beforeEach(async () => {
  dana = await seasonalBusiness(demo);
  phone = await dana.phoneOf('Dana');
  await button(phone, 'CLOSE DAY').tap();
});

const row = (name: string) => phone.getByTestId(`eod-row-${name}`);

test('the end of the day adds up, and never says that all is done when it could not look', async () => {
  await sees(phone, 'Margin: $115');
  // The text is read once, so the margin is awaited first; a sheet that was still loading would
  // lack some of these lines.
  const day = await sheet(phone).innerText();
  for (const text of [
    'EARNED\n$175\nCOMPLETED\n3/4',
    '1 job not marked done',
    '5 jobs to invoice · $275\n2 of these are from earlier days',
    '1 Job Skipped',
    '1 invoice overdue · $120',
    'Rob\n3 of 3 done · 2.0 hours',
    '0/2 Confirmed',
  ])
    expect(day).toContain(text);

  await button(sheet(phone), 'Close').tap();
  // The phone stays online. If its signal returned, the app would load the day by itself.
  const outage = demo.backend.faults.next({ path: /rest\/v1/ }, 'cut', { times: Infinity });
  await button(phone, 'CLOSE DAY').tap();
  await sees(sheet(phone), 'Check your connection and try again.');
  // With no data, the sheet may claim neither that all is square nor that nothing is coming up,
  // nor give a number of jobs to invoice.
  expect(await sheet(phone).innerText()).not.toMatch(/square|No upcoming|to invoice/);
  outage.release();
  // Several parts can fail and show their own button. The first one is enough to bring the figures
  // back.
  await button(sheet(phone), /Retry$/)
    .first()
    .tap();
  await sees(phone, '5 jobs to invoice · $275');
});

test('a visit of yesterday is marked done at the end of its own day', async () => {
  await row('pending').tap();
  await button(sheet(phone), 'Mark done').tap();
  // Marking the visit done leads to a step that names Eve, and the sheet is left from there with
  // "Done".
  await sees(sheet(phone), /Eve · /);
  await button(sheet(phone), 'Done').tap();
  await row('pending').waitFor({ state: 'detached' });
  // The time of completion is turned into local time and compared with 17:00 on the scheduled
  // date. Had the visit been stamped with the moment of the tap, it would count for today instead
  // of yesterday.
  expect(
    await dana.query(
      `select status, completed_at at time zone $2 = scheduled_date + time '17:00' as at_five
       from jobs where user_id = $1 and client_id = $3`,
      dana.tzid,
      dana.clientId('Eve'),
    ),
  ).toEqual([{ status: 'completed', at_five: true }]);

  const office = await dana.phoneOf('Eli');
  await button(office, 'CLOSE DAY').tap();
  await office.getByTestId('eod-row-unbilled').tap();
  // The sheet counted 5 jobs to invoice before, and Eve's visit makes 6. Eli is offered to send
  // them, but not to charge anyone, unlike Dana in the last test.
  await button(sheet(office), 'Send 6 invoices').waitFor();
  expect(await sheet(office).innerText()).not.toContain('Charge');
  await button(sheet(office), 'Cancel').tap();
  await button(office, 'CLOSE DAY').waitFor();
});

test('the team’s day is reviewed within the sheet, and opens on a screen of its own', async () => {
  await button(sheet(phone), 'Review team day').tap();
  const details = phone.getByTestId('eod-team-details');
  await sees(details, 'DAILY ALERTS (3)');
  await sees(details, 'Outstanding (1)');
  await drag(phone, details.getByText('Bea').first(), 120);
  await button(details, 'Paid').first().tap();
  await button(sheet(phone), 'Confirm').tap();
  await details.getByText('Outstanding (1)').waitFor({ state: 'detached' });
  // Polled, because the screen may show the payment before the database has it.
  await expect
    .poll(() => dana.query('select status from invoices where user_id = $1 and invoice_number = 3001'))
    .toEqual([{ status: 'paid' }]);
  // The sheet reacts to the key only once the question has given the focus back.
  await button(phone, 'Confirm').waitFor({ state: 'detached' });
  await sheet(phone).locator(':focus').waitFor();
  await phone.keyboard.press('Escape');
  // Escape leads back from the team's day to the sheet, which must have noticed that its one
  // overdue invoice is paid.
  await row('overdue').waitFor({ state: 'detached' });
  await button(sheet(phone), 'Review team day').tap();

  await phone.getByTestId('eod-open-full-day').tap();
  // The full day is a screen and not a sheet, so no dialog may remain above it. Going back from it
  // ends at the home screen.
  await phone.getByRole('dialog').waitFor({ state: 'detached' });
  await sees(phone, 'DAILY ALERTS (3)');
  await button(phone, 'Back').tap();
  await button(phone, 'CLOSE DAY').waitFor();
});

test('the sheet leads to the skipped jobs, and to telling the clients of the next run', async () => {
  await row('skipped').tap();
  // Tapping the row closes the sheet and shows the skipped jobs in the list behind it, here Fay's.
  await expectListed(phone).toBe('Fay');
  await tab(phone, /^Pending/).tap();
  await button(phone, 'CLOSE DAY').tap();
  await button(sheet(phone), /Notify/).tap();
  await phone.getByRole('dialog', { name: 'Notify clients' }).waitFor();
});

test('several finished jobs are offered for review above their list', async () => {
  await button(sheet(phone), 'Close').tap();
  await tab(phone, /^Completed/).tap();
  // The "s" flag lets the dot match line breaks, since the count and the call to send stand on
  // separate lines. The count is 3 here and 5 in the sheet, which adds 2 from earlier days.
  await button(phone, /3 jobs to invoice.*Review & send/s).tap();
  await button(phone.getByRole('dialog', { name: 'Review' }), 'Charge 2 ($105.00)').waitFor();
});

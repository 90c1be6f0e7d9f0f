import { beforeEach, expect, test } from 'vitest';
import { sharedSender } from '../local/outside/sms.ts';
import { insertRows } from '../local/rows.ts';
import { runCronJobs, sendRequests, storeSecrets } from '../local/scheduler.ts';
import { rainyWeekBusiness } from './support/rainyWeekBusiness.ts';
import { fromMenu } from './support/clientList.ts';
import { freshDemo } from './support/demo.ts';
import { button, doubleTap, enter, sees, sheet } from './support/fingers.ts';
import { card, pickFromMonth, planTheDay } from './support/home.ts';
import type { Phone } from './support/phone.ts';

const demo = freshDemo();
let bea: Awaited<ReturnType<typeof rainyWeekBusiness>>;
let phone: Phone;

beforeEach(async () => {
  bea = await rainyWeekBusiness(demo);
  await insertRows(demo.backend.regions.AU.db, 'sms_senders', [sharedSender(bea.id, 'AU')]);
  phone = await bea.phone();
  await card(phone, 'Ada').waitFor();
});

const query = async (sql: string) => (await demo.backend.regions.AU.db.query(sql, [bea.id])).rows;
const tap = (name: string | RegExp) => button(sheet(phone), name).tap();
const row = (name: string) => sheet(phone).getByRole('checkbox', { name: new RegExp(`^${name},`) });
const choice = (title: string) => sheet(phone).getByRole('radio', { name: new RegExp(`^${title},`) });

test('a client whose visit was moved is told by text, a day before the new one', async () => {
  await planTheDay(phone, /^Bulk reschedule/);
  await tap('Deselect all');
  await row('Cal').tap();
  await tap('Next');
  await tap(/^Pick a day/);
  await pickFromMonth(phone, bea.today, 3);
  await doubleTap(phone, button(sheet(phone), 'Next'));
  await tap('Move 1 job');
  await tap('Tell this client');

  await tap('Next · 1 ticked');
  expect(await choice('Rescheduled visit').getAttribute('aria-checked')).toBe('true');
  await sees(phone, /^Email Cal gets/);
  await tap('Next');
  await tap('24 hours before');
  await doubleTap(phone, button(sheet(phone), 'Next'));
  await choice('SMS').tap();
  await tap('Schedule');
  await sees(phone, '1 text scheduled.');
  const texts = await query(`
    select template, (send_after at time zone tzid)::date::text as day
    from sms_messages join profiles on profiles.id = user_id where user_id = $1`);
  expect(texts).toEqual([{ template: 'booking_reschedule', day: bea.today.add({ days: 2 }).toString() }]);
});

test('three of two thousand clients get the owner’s own words by e-mail, until one of them unsubscribes', async () => {
  await query(`update clients set email = null where user_id = $1 and name = 'Guy'`);
  await query(`insert into clients (user_id, name) select $1, 'Zoe ' || i from generate_series(1, 2000) i`);
  await fromMenu(phone, 'Clients');
  await button(phone, 'Bulk Email').tap();
  await sees(phone, 'Select all (2011)');
  expect(await sheet(phone).getByRole('checkbox').count()).toBeLessThan(60);
  for (const name of ['Ada', 'Ben']) await row(name).tap();
  await enter(phone.getByRole('textbox', { name: /^Search name/ }), 'guy');
  await row('Guy').tap();
  await tap('Next · 3 ticked');
  await enter(phone.getByRole('textbox', { name: 'Write your message' }), 'The gate is <b>new</b>.');
  await tap('Next');
  await sees(phone, '2 of 3 · not Guy');
  await choice('Email').tap();
  await sees(phone, 'Not reached: Guy.');
  await tap('Send');
  await sees(phone, '2 emails sent.');

  const region = demo.backend.regions.AU;
  await storeSecrets(region);
  await runCronJobs(region, new Date());
  await sendRequests(region);
  const mails = () =>
    region.outbox
      .list()
      .map(({ to, body }) => `${to}: ${body.includes('<b>new</b>')}`)
      .sort();
  await expect.poll(mails).toEqual(['ada@clients.example: true', 'ben@clients.example: true']);

  await tap('Done');
  await button(phone, 'Bulk Email').waitFor();

  const ada = await demo.newPhone();
  const letter = region.outbox.list().find(({ to }) => to.startsWith('ada@'))!;
  await ada.goto(/Unsubscribe: (\S+)$/.exec(letter.body)![1]!);
  await sees(ada, "You'll still get invoices, receipts and notices of your visits.");
  await button(ada, 'Unsubscribe').tap();
  await sees(ada, /^You've unsubscribed/);
  await button(phone, 'Bulk Email').tap();
  await row('Ada').tap();
  await sees(sheet(phone), 'Unsubscribed');
  await row('Ben').tap();
  await tap('Next · 2 ticked');
  await enter(phone.getByRole('textbox', { name: 'Write your message' }), 'The gate is <b>new</b>.');
  await tap('Next');
  await choice('Email').tap();
  await sees(phone, /^1 client has unsubscribed .*: Ada\.$/);
  await tap('Send');
  await sees(phone, /^1 client had these very words/);
  await tap('Done');
  await button(phone, /^Ada/).tap();
  await sees(phone, /^Has unsubscribed from emails that you write/);
});

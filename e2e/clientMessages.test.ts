/*
 * Drives the owner's phone through the texts exchanged with a client: scheduling and cancelling
 * one, getting a reply, and rewording a saved text. Before each test a new business is made and
 * given a shared sender, and the tests then work through the screens of its user Sam. The reply is
 * put in on the server's side, through the region's outbox, so that test has to reload the phone
 * before it looks for the alert.
 */
import { beforeEach, expect, test } from 'vitest';
import { replyToText, sharedSender } from '../local/outside/sms.ts';
import { openClient } from './support/clientList.ts';
import { freshDemo } from './support/demo.ts';
import { button, enter, sees, sheet } from './support/fingers.ts';
import { jobAction } from './support/home.ts';
import { usualBusiness, type UsualBusiness } from './support/usualBusiness.ts';

const demo = freshDemo();
let sam: UsualBusiness;

beforeEach(async () => {
  sam = await usualBusiness(demo);
  await sam.add('sms_senders', [sharedSender(sam.ids.Sam, 'AU')]);
});

test("a text that waits for its time stands on the client's page, and is cancelled there", async () => {
  const visit = { service_type: 'Mowing', scheduled_date: sam.days.date(3), fixed_start_time: '10:00' };
  await sam.add('jobs', [{ ...visit, user_id: sam.ids.Sam, client_id: sam.clientId('Fay') }]);
  const phone = await sam.phoneOf('Sam');
  // Looks the sheet up again at each tap, so one helper serves for all steps of the message,
  // whatever the sheet shows by then.
  const tap = (name: string) => button(sheet(phone), name).tap();
  await openClient(phone, 'Fay');
  await phone.getByRole('tab', { name: 'Messages' }).tap();
  await sees(phone, 'No messages recorded yet.');

  await button(phone, 'Message this client').tap();
  for (const name of ['Text', 'Next', 'Booking confirmation', 'Next']) await tap(name);
  // The text comes from the server, and moves what stands below it.
  await sees(phone, /Reply STOP to opt out/);
  await tap('24 hours before');
  await tap('Schedule 1 text');
  await sees(phone, 'Schedule texts?');
  // The same label is tapped twice: the first tap brings up the question "Schedule texts?", and
  // this one answers it.
  await tap('Schedule 1 text');
  await sees(phone, '1 text scheduled.');
  await tap('Done');

  // The visit is at 10:00 three days from now, so 24 hours before it is 10:00 am on the day
  // before.
  await sees(phone, /^Scheduled for .*, 10:00 am$/);
  await button(phone, 'Cancel this text').tap();
  await sees(phone, 'Cancelled');
});

test("a client's reply rings the bell, which leads to the conversation and then falls silent", async () => {
  const phone = await sam.phoneOf('Sam');
  await jobAction(phone, 'Omar', 'On my way');
  await button(sheet(phone), 'Send text').tap();
  await sees(sheet(phone), 'Text sent.');
  await button(sheet(phone), 'Done').tap();
  const region = demo.backend.regions.AU;
  await replyToText(
    region,
    region.outbox.list().find(({ kind }) => kind === 'sms')!,
    'Gate is open',
  );

  await phone.reload();
  await button(phone, /^Alerts/).tap();
  await button(sheet(phone), '1 text reply').tap();
  await button(phone, /^Omar .* Gate is open$/).tap();
  await sees(phone, 'Client replied');
  // The reply counts as read by now, so it has to be on the screen.
  const reply = phone.getByText('Gate is open').filter({ visible: true });
  // Playwright calls an element visible even when it is scrolled out of view, so the test measures
  // where the text ends. It polls because the page may still be scrolling.
  await expect.poll(() => reply.evaluate((text) => text.getBoundingClientRect().bottom)).toBeLessThan(844);
  await button(phone, 'Back').tap();
  await sees(phone, 'No new replies');
  await button(phone, /^Alerts/).tap();
  await sees(sheet(phone), 'Needs you');
  // The alerts have their own heading first, so a missing entry can't be mistaken for a sheet that
  // hasn't opened.
  await sheet(phone).getByText('1 text reply').waitFor({ state: 'detached' });
});

test('the owner rewords a text from within a message, and clients get it in those words', async () => {
  const phone = await sam.phoneOf('Sam');
  await jobAction(phone, 'Omar', 'Message Client');
  const tap = (name: string | RegExp) => button(sheet(phone), name).tap();
  await tap('What');
  await tap('Manage saved texts');
  await tap(/^Booking confirmation Default/);
  // The typed words end in a space because "+ Service" adds to them: for Omar's job the result
  // reads "See you for Hedging".
  await enter(phone.getByRole('textbox', { name: 'Write your message' }).last(), 'See you for ');
  await tap('+ Service');
  await tap('Save message');
  await sees(phone, 'Message saved');
  await tap('Manage saved texts');
  await tap('Booking confirmation');
  await sees(sheet(phone), 'See you for Hedging');
});

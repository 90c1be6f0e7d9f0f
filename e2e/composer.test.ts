/*
 * Tests the sheet in which a message to a client is put together, opened from a job card or from
 * the client's page. Depending on the business and the channel, the message is scheduled on the
 * server, queued as an e-mail or handed to the phone's own text app. To see a scheduled text go
 * out, a test makes it due in the database and runs the scheduler by hand. Others check that a
 * phone or e-mail address added in the sheet is known to the page below it.
 */
import { expect, test } from 'vitest';
import { backgroundWork } from '../local/functions.ts';
import { sharedSender } from '../local/outside/sms.ts';
import { runCronJobs, sendRequests, storeSecrets } from '../local/scheduler.ts';
import { fromMenu, openClient } from './support/clientList.ts';
import { freshDemo } from './support/demo.ts';
import { button, enter, sees, sheet } from './support/fingers.ts';
import { jobAction } from './support/home.ts';
import { catchText } from './support/invoiceWizard.ts';
import { usualBusiness } from './support/usualBusiness.ts';

const demo = freshDemo();

test("a booking text is scheduled from the client's page, and goes once when it is due", async () => {
  const sam = await usualBusiness(demo);
  // With a sender, the sheet offers "Send for me". A business that has none gets its text opened
  // on the phone, as the next test shows.
  await sam.add('sms_senders', [sharedSender(sam.ids.Sam, 'AU')]);
  const visit = { service_type: 'Mowing', scheduled_date: sam.days.date(3), fixed_start_time: '10:00' };
  await sam.add('jobs', [{ ...visit, user_id: sam.ids.Sam, client_id: sam.clientId('Fay') }]);
  const phone = await sam.phoneOf('Sam');
  await fromMenu(phone, 'Clients');
  await openClient(phone, 'Fay');

  await button(phone, 'Message Client').tap();
  await button(sheet(phone), 'Send for me').waitFor();
  for (const name of ['What', 'Booking confirmation', 'Next']) await button(sheet(phone), name).tap();
  // The text comes from the server, and moves what stands below it.
  await sees(phone, /Reply STOP to opt out/);
  for (const name of ['24 hours before', 'Schedule 1 text']) await button(sheet(phone), name).tap();
  await sees(phone, 'Schedule texts?');
  await button(sheet(phone), 'Schedule 1 text').tap();
  await sees(phone, '1 text scheduled.');

  const region = demo.backend.regions.AU;
  const texts = () => region.outbox.list().filter(({ kind }) => kind === 'sms');
  // Scheduling alone must send nothing. Without this check, a text that left too early would pass
  // for the one sent below.
  expect(texts()).toEqual([]);
  // Moves the time of sending to now, so that the test needn't wait for the day before the visit.
  await sam.query('update sms_messages set send_after = now() where user_id = $1');
  await storeSecrets(region);
  await runCronJobs(region, new Date());
  // Runs the jobs a second time before the requests of the first run have gone out, when the text
  // could easily be picked up twice. The list below has one entry, and a second text would fail
  // the comparison.
  await runCronJobs(region, new Date());
  await sendRequests(region);
  // The function answers before its work is done, so the outbox is read after that work has ended.
  await backgroundWork();
  expect(texts()).toMatchObject([{ to: '+61412555114', body: expect.stringContaining('Fay') }]);
});

test('from a job card, a text goes to the phone and an e-mail to the queue', async () => {
  const sam = await usualBusiness(demo);
  const phone = await sam.phoneOf('Sam');
  // Has to be in place before the text is opened, because the link leaves the page with the tap.
  const handedOver = await catchText(phone);
  await jobAction(phone, 'Omar', 'Email Client');
  await button(sheet(phone), 'Next').tap();
  await enter(phone.getByRole('textbox', { name: 'Write your message' }), 'Please leave the gate open.');
  await button(sheet(phone), 'Next').tap();
  // The e-mail takes another way than the text: the server queues it, and the sheet confirms that.
  await button(sheet(phone), 'Send to 1 client').tap();
  await sees(phone, '1 email queued');
  await button(sheet(phone), 'Done').tap();

  await jobAction(phone, 'Pia', 'Message Client');
  await button(sheet(phone), 'Open text for Pia').tap();
  // The link carries Pia's number and the words of the message, so her text is already written
  // when the phone's app opens.
  expect(await handedOver.link).toMatch(/^sms:0412555105\?body=Hi Pia/);
});

test('on a run that is behind, the server tells a client the time that the card shows', async () => {
  const sam = await usualBusiness(demo);
  await sam.add('sms_senders', [sharedSender(sam.ids.Sam, 'AU')]);
  const phone = await sam.phoneOf('Sam');
  // Lee's time is 41 minutes after the start of the plan. Counted from nine instead of 07:30, that
  // gives about 9:41, and the pattern accepts 9:40 to 9:49.
  await jobAction(phone, 'Lee', 'Message Client');
  // The plan starts at 07:30, and has Lee at 08:11. But it is nine, and Sam hasn't started yet.
  await sees(sheet(phone), /ETA ~ 9:4\d am/);
});

test("a phone that is added from within a message shows on the client's page", async () => {
  const sam = await usualBusiness(demo);
  // Done before the phone is opened, so that the app loads Fay without a number.
  await sam.query(`update clients set phone = null where user_id = $1 and name = 'Fay'`);
  const phone = await sam.phoneOf('Sam');
  await fromMenu(phone, 'Clients');
  await openClient(phone, 'Fay');
  await button(phone, 'Email Client').tap();
  // The sheet was opened for an e-mail. Switching to a text brings up the missing number, which
  // can be added on the spot.
  await button(sheet(phone), 'Text').tap();
  await sheet(phone).getByText('Add phone for Fay').tap();
  await enter(phone.getByRole('textbox', { name: 'phone' }), '0412 000 111');
  await button(sheet(phone), 'Save').tap();
  await sees(phone, '1 can receive this');
  await button(sheet(phone), 'Close').tap();
  // The page offers a call once it knows a number, so this button shows that the new one has
  // reached it without a reload.
  await button(phone, 'Call client').waitFor();
});

test("an e-mail that is added from within a message shows on the run's card", async () => {
  const sam = await usualBusiness(demo);
  await sam.query(`update clients set email = null where user_id = $1 and name = 'Pia'`);
  const phone = await sam.phoneOf('Sam');
  await jobAction(phone, 'Pia', 'Message Client');
  // The sheet opens further on, so the test goes back to the choice of clients to change the
  // channel.
  await button(sheet(phone), 'Who').tap();
  await button(sheet(phone), 'Email').tap();
  await sheet(phone).getByText('Add email for Pia').tap();
  await enter(phone.getByRole('textbox', { name: 'email' }), 'pia@mail.example');
  await button(sheet(phone), 'Save').tap();
  await sees(phone, '1 can receive this');
  await button(sheet(phone), 'Close').tap();
  // Opening an e-mail from Pia's card needs her address there, so this step is itself the check.
  await jobAction(phone, 'Pia', 'Email Client');
});

import { beforeEach, expect, test } from 'vitest';
import { addressOf } from '../local/addresses.ts';
import { freshDemo } from './support/demo.ts';
import { button, enter, leaveAndReturn, sees, sheet } from './support/fingers.ts';
import type { Phone } from './support/phone.ts';

const demo = freshDemo();
let phone: Phone;

beforeEach(async () => {
  phone = await demo.phoneOf('crew');
});

const query = async (sql: string) => (await demo.backend.regions.AU.db.query(sql)).rows;

async function chooseHelp(way: string): Promise<void> {
  await button(phone, 'Help').tap();
  await button(sheet(phone), way).tap();
  await phone.clock.runFor(1000); // the next sheet waits for the chooser to go
}

async function say(field: string, text: string): Promise<void> {
  await enter(phone.getByLabel(field), text);
  await button(sheet(phone), 'Send').tap();
}

/** Our support people work at a page of their own. */
async function atTheDesk(work: (desk: Phone) => Promise<void>): Promise<void> {
  const desk = await phone.context().newPage();
  await desk.goto(`${addressOf('outside')}/support`);
  await work(desk as Phone);
  await desk.close();
  await phone.bringToFront();
}

test('what the assistant can’t answer goes to a person with the chat, also after a time offline', async () => {
  await chooseHelp('Talk to the Agent');
  await say('Ask anything...', 'Can I work offline?');
  await sees(phone, /without signal/);
  await say('Ask anything...', 'My payslip is wrong');
  await button(sheet(phone), 'Talk to a Human').last().tap();
  await sees(phone, 'Your chat with the assistant goes with this message.');

  await phone.setOnline(false);
  await say('What do you need help with?', 'Who can look at my payslip?');
  await sees(phone, "Couldn't send. Tap to retry.");
  await phone.setOnline(true);
  await phone.reload();
  await chooseHelp('Contact Support');
  await phone.getByText("Couldn't send. Tap to retry.").tap();
  await sees(phone, 'Sent');
  await button(phone, 'Close').last().tap();

  await atTheDesk(async (desk) => {
    const thread = desk.getByRole('article');
    expect(await thread.getByText('Who can look at my payslip?').count()).toBe(1);
    await sees(thread, 'user: My payslip is wrong');
    await desk.getByLabel('Message').fill('Your boss can: ask **today**.');
    await button(desk, 'Answer').tap();
    await sees(desk, /: answered$/);
  });

  const marks = button(phone, 'Help').locator('> *');
  expect(await marks.count()).toBe(1);
  await leaveAndReturn(phone);
  await expect.poll(() => marks.count()).toBe(2); // the icon, and a dot
  await button(phone, 'Help').tap();
  await button(sheet(phone), 'Contact Support (new reply)').tap();
  await phone.clock.runFor(1000);
  await sees(phone, 'Your boss can: ask today.');
  await atTheDesk(async (desk) => {
    await button(desk, 'Sorted').tap();
    await sees(desk, /: sorted$/);
  });
  await sees(phone, 'Marked as sorted. Write again any time.');
  await button(phone, 'Close').last().tap();
  await expect.poll(() => marks.count()).toBe(1);
});

test('a report from the crew’s settings is sent once the phone is back online', async () => {
  await button(phone, 'Settings').tap();
  await phone.getByRole('button', { name: 'Support' }).tap();
  await button(phone, 'Report a Bug').tap();
  await enter(phone.getByRole('textbox'), 'The map stays empty');
  await phone.setOnline(false);
  await button(phone, 'SEND').tap();
  await sees(phone, 'Could not send feedback. Please check your connection.');
  await phone.setOnline(true);
  await button(phone, 'SEND').tap();
  await expect.poll(() => query('select type, message from support_tickets')).toHaveLength(1);
  await phone.clock.runFor(400);
  await sees(phone, 'Thanks for the feedback.');
});

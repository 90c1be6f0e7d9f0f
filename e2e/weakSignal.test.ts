import { describe, beforeEach, expect, test } from 'vitest';
import { sharedSender } from '../local/outside/sms.ts';
import { freshDemo } from './support/demo.ts';
import { button, enter, sees, sheet } from './support/fingers.ts';
import { card, clientsListed, jobAction, expectListed, stepDays, tab } from './support/home.ts';
import type { Phone } from './support/phone.ts';
import { usualBusiness, type UsualBusiness } from './support/usualBusiness.ts';
import { signIn, signOut } from './support/signIn.ts';
import { confirm, untilClosed, pickClient, pickSamOn, tapNewJob, tap } from './support/wizard.ts';

const demo = freshDemo();

/** Shorter than any of the app's time limits for the backend's answers. */
const PATIENCE_MS = 4000;

/**
 * Opens the app anew on a line that gives no answers. The phone's clock moves only until the run is there, and
 * then stands still.
 */
async function restartOnStalledLine(phone: Phone, hoursLater = 0) {
  const stall = demo.backend.faults.next({}, 'stall', { times: Infinity });
  const address = phone.url();
  await phone.goto('about:blank');
  await phone.clock.pauseAt((await phone.evaluate(() => Date.now())) + 60_000 + hoursLater * 3_600_000);
  const asking = phone.waitForRequest(/\/(auth|rest)\/v1\/(token|business_members)/);
  await phone.goto(address);
  await asking;
  for (let ms = 0; ms < PATIENCE_MS && !(await clientsListed(phone)); ms += 100) {
    await phone.clock.runFor(100);
    await phone.waitForTimeout(200); // for the phone's storage, which doesn't go by its clock
  }
  return stall;
}

test.each([
  ['is still good', 0],
  ['has to be renewed', 3],
])('on a stalled line the run is there at once, with a session that %s', async (_case, hoursLater) => {
  const sam = await usualBusiness(demo);
  const phone = await sam.phoneOf('Sam');
  await button(phone, 'Tom (2)').waitFor();
  await sam.query(
    "update jobs set status = 'skipped' where user_id = $1 and client_id = $2",
    sam.clientId('Lee'),
  );

  const stall = await restartOnStalledLine(phone, hoursLater);
  await expectListed(phone).toBe('Nora Lee Ivy Gus Omar Pia Bo Zoe');

  stall.release();
  await phone.clock.resume();
  await expectListed(phone).toBe('Nora Ivy Gus Omar Pia Bo Zoe');
});

test('at a start on a stalled line a client can be told that we come, by the phone at once or later for us', async () => {
  const sam = await usualBusiness(demo);
  await sam.add('sms_senders', [sharedSender(sam.ids.Sam, 'AU')]);
  const phone = await sam.phoneOf('Sam');
  await button(card(phone, 'Nora'), 'Job actions').tap();
  await button(sheet(phone), 'On my way').waitFor();

  const stall = await restartOnStalledLine(phone);
  await phone.clock.resume();
  await jobAction(phone, 'Nora', 'On my way');
  await button(sheet(phone), 'Open Messages').waitFor();
  stall.release();
  await sees(sheet(phone), 'Hi Nora, heading to you now');
  await button(sheet(phone), 'Send text').tap();
  await sees(sheet(phone), 'Text sent.');
});

test('who was switched off meanwhile is told so once the line answers', async () => {
  const sam = await usualBusiness(demo);
  const phone = await sam.phoneOf('Ana');
  await button(phone, 'Tom (2)').waitFor();
  await sam.query(
    'update business_members set is_active = false where business_id = $1 and user_id = $2',
    sam.ids.Ana,
  );

  const stall = await restartOnStalledLine(phone);
  await card(phone, 'Nora').waitFor();

  stall.release();
  await phone.clock.resume();
  await sees(phone, 'Account Deactivated');
});

describe('while the phone claims a network', () => {
  const JOBS = '/rest/v1/jobs';
  let sam: UsualBusiness;
  let phone: Phone;

  beforeEach(async () => {
    sam = await usualBusiness(demo);
    phone = await sam.phoneOf('Sam');
    await button(phone, 'Tom (2)').waitFor();
  });

  const cutTheLine = () => demo.backend.faults.next({}, 'cut', { times: Infinity });
  const done = (client: string) => button(card(phone, client), /^done$/i).tap();

  /** The client's first three visits, each as its day from today, its price and its status. */
  const visitsOf = (client: string) =>
    expect.poll(async () => {
      const visits = await sam.query<{ visit: string }>(
        `select concat_ws(' ', scheduled_date - $3::date, price::float, status) as visit from jobs
         where user_id = $1 and client_id = $2 and not archived order by scheduled_date limit 3`,
        sam.clientId(client),
        sam.days.date(0),
      );
      return visits.map(({ visit }) => visit);
    });

  async function changePrice(client: string, price: number): Promise<void> {
    await jobAction(phone, client, 'Edit Job');
    await enter(sheet(phone).getByRole('textbox', { name: 'Price' }), String(price));
    await button(sheet(phone), /^save/i).tap();
  }

  test('a booking that got no answer is on the run at once, and arrives once', async () => {
    await tapNewJob(phone);
    await pickClient(phone, 'Fay');
    await tap(phone, 'Hedging');
    await tap(phone, 'Next');
    await pickSamOn(phone, sam.days.date(0));
    demo.backend.faults.next({ method: 'POST', path: JOBS }, 'stall');
    await confirm(phone);
    await expect.poll(() => demo.backend.faults.requests({ method: 'POST', path: JOBS })).toHaveLength(1);
    demo.backend.faults.reset();
    const cut = cutTheLine();
    await untilClosed(phone);
    await expectListed(phone).toContain('Fay');

    cut.release();
    await phone.reload();
    await visitsOf('Fay').toEqual(['0 80 pending']);
  });

  test('a price for just this visit stays off the series, though its Done has to wait', async () => {
    await changePrice('Nora', 150);
    await button(phone, 'Just This Visit').tap();
    await sees(card(phone, 'Nora'), '$150');
    const cut = cutTheLine();
    await done('Nora');
    await expectListed(phone).not.toContain('Nora');

    cut.release();
    await phone.reload();
    await visitsOf('Nora').toEqual(['0 150 completed', '7 60 pending', '14 60 pending']);
  });

  test('a series follows a visit that is moved and then done without an answer', async () => {
    await jobAction(phone, 'Nora', 'Edit Job');
    await button(sheet(phone), 'Date, repeat, photos and more').tap();
    const cut = cutTheLine();
    await sheet(phone)
      .getByRole('button', { name: /day,? \d+ \w+$|day, \w+ \d+$/, expanded: false })
      .tap();
    const tomorrow = sam.days.date(1);
    if (tomorrow.endsWith('-01')) await button(sheet(phone), 'Next month').tap();
    const inWords = new Date(tomorrow).toLocaleDateString('en-AU', { dateStyle: 'long', timeZone: 'UTC' });
    await button(sheet(phone), new RegExp(` ${inWords}$`)).tap();
    await button(sheet(phone), /^save/i).tap();
    await button(phone, 'All Following').tap();
    await expectListed(phone).not.toContain('Nora');
    await stepDays(phone, 1);
    await done('Nora');
    await expectListed(phone).not.toContain('Nora');

    cut.release();
    await phone.reload();
    await visitsOf('Nora').toEqual(['1 60 completed', '8 60 pending', '15 60 pending']);
  });

  test('a corrected price and a Done outlast a sign-out', async () => {
    const lost = demo.backend.faults.next({ method: 'PATCH', path: JOBS }, 'lost-answer', {
      times: Infinity,
    });
    await changePrice('Lee', 130);
    await sees(card(phone, 'Lee'), '$130');
    const cut = demo.backend.faults.next({ path: JOBS }, 'cut', { times: Infinity });
    lost.release();
    await changePrice('Lee', 140);
    await sees(card(phone, 'Lee'), '$140');
    await done('Lee');
    await tab(phone, 'Completed (2)').waitFor();
    await signOut(phone);
    await button(phone, /^log in$/i).waitFor();
    await visitsOf('Lee').toEqual(['0 130 pending']);

    cut.release();
    await signIn(phone, 'sam@sams.example');
    await visitsOf('Lee').toEqual(['0 140 completed']);
  });
});

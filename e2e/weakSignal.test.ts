import { test } from 'vitest';
import { freshDemo } from './support/demo.ts';
import { button, sees } from './support/fingers.ts';
import { card, clientsListed, listed } from './support/home.ts';
import type { Phone } from './support/phone.ts';
import { samsBusiness } from './support/samsBusiness.ts';

const demo = freshDemo();

/** Less than any of the limits on the backend's answers. */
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
  const sam = await samsBusiness(demo);
  const phone = await sam.phoneOf('Sam');
  await button(phone, 'Tom (2)').waitFor();
  await sam.query(
    "update jobs set status = 'skipped' where user_id = $1 and client_id = $2",
    sam.clientId('Lee'),
  );

  const stall = await restartOnStalledLine(phone, hoursLater);
  await listed(phone).toBe('Nora Lee Ivy Gus Omar Pia Bo Zoe');

  stall.release();
  await phone.clock.resume();
  await listed(phone).toBe('Nora Ivy Gus Omar Pia Bo Zoe');
});

test('who was switched off meanwhile is told so once the line answers', async () => {
  const sam = await samsBusiness(demo);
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

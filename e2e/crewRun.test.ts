import { createHash } from 'node:crypto';
import { beforeEach, expect, test } from 'vitest';
import { freshDemo } from './support/demo.ts';
import { button, doubleTap, drag, sees, sheet } from './support/fingers.ts';
import { card, expectListed } from './support/home.ts';
import { firstCrewBusiness, type FirstCrewBusiness } from './support/firstCrewBusiness.ts';
import type { Phone } from './support/phone.ts';
import { signInToTeam } from './support/signIn.ts';

const demo = freshDemo();

let joy: FirstCrewBusiness;
let kit: string;
let phone: Phone;

beforeEach(async () => {
  joy = await firstCrewBusiness(demo);
  kit = await joy.hireKit();
  // PINs stay stored when the app is updated, so they must always be hashed like this.
  const pin = createHash('sha256').update(`tavrel-clock-pin:${kit}:0482`).digest('hex');
  await joy.query(
    'update business_members set clock_pin_hash = $2 where business_id = $1 and user_id = $3',
    pin,
    kit,
  );
});

const pullToReload = () => drag(phone, button(phone, 'Today'), 0, 300);

async function typePin(digits: string): Promise<void> {
  for (const digit of digits) await button(sheet(phone), digit).tap();
}

const stateOf = async (client: string) =>
  (
    await joy.query<{ status: string; started_at: Date | null; completed_at: Date | null }>(
      'select j.* from jobs j join clients c on c.id = client_id where j.user_id = $1 and c.name = $2',
      client,
    )
  )[0]!;

test('a crew member clocks in by PIN and puts the run into their own order', async () => {
  phone = await demo.newPhone('AU', { tzid: joy.tzid });
  await signInToTeam(phone, joy.email, 'kit', 'kit-pass-1');
  await phone.getByRole('heading', { name: 'My Run' }).waitFor();
  await sees(phone, '0/4 done');

  await button(phone, /CLOCK IN/).tap();
  await typePin('1111');
  await sees(phone, "That PIN isn't right");
  await typePin('0482');
  await button(phone, /Tap to clock out/).waitFor();

  await button(phone, 'Got it').tap();
  const [first, second] = await phone
    .getByRole('group')
    .evaluateAll((all) => all.map((one) => one.ariaLabel));
  await button(phone, 'Reorder').tap();
  const handles = sheet(phone).getByTestId(/^reorder-drag-/);
  await handles.first().tap({ trial: true });
  await drag(phone, handles.first(), 0, 70);
  await phone.getByTestId('reorder-save').tap();
  await expectListed(phone).toBe(`${second} ${first} Cal Dot`);
  await phone.reload();
  await expectListed(phone).toBe(`${second} ${first} Cal Dot`);
  await button(phone, /Tap to clock out/).waitFor();
});

test('a double tap on Done finishes that job alone, the last one too', async () => {
  phone = await demo.phoneOfUser(kit, joy.tzid);
  await button(phone, 'Got it').tap();
  for (const [place, client] of ['Abe', 'Bea', 'Cal', 'Dot'].entries()) {
    await doubleTap(phone, button(card(phone, client), 'DONE'));
    // Waits until the cards can be tapped again.
    await button(card(phone, client), 'UNDO').tap({ trial: true });
    await sees(phone, `${place + 1}/4 done`);
  }
});

/** Notes each progress that the screen shows from now on, such as "3/4 done". */
async function watchProgress() {
  await phone.evaluate(() => {
    const seen = new Set<string>();
    const look = () => seen.add(/\d\/4 done/.exec(document.body.textContent)?.[0] ?? '');
    new MutationObserver(look).observe(document.body, {
      subtree: true,
      childList: true,
      characterData: true,
    });
    look();
    Object.assign(window, { seen });
  });
  return () => phone.evaluate(() => [...(window as unknown as { seen: Set<string> }).seen]);
}

test('work that was finished without a signal stays finished, and the owner can reopen the shift', async () => {
  phone = await demo.phoneOfUser(kit, joy.tzid);
  await button(phone, 'Got it').tap();
  await button(phone, /CLOCK IN/).tap();
  await typePin('0482');
  await button(phone, /Tap to clock out/).waitFor();
  await drag(phone, card(phone, 'Cal').getByText('Cal'), 120);
  await button(card(phone, 'Cal'), 'Start').first().tap();
  await expect.poll(async () => (await stateOf('Cal')).started_at).not.toBeNull();

  await phone.setOnline(false);
  for (const client of ['Abe', 'Cal']) await button(card(phone, client), 'DONE').tap();
  await sees(phone, '2/4 done');
  const progress = await watchProgress();
  await pullToReload();
  await phone.setOnline(true);
  await expect.poll(async () => (await stateOf('Cal')).status).toBe('completed');
  await pullToReload();
  expect(await progress()).toEqual(['2/4 done']);
  expect(await stateOf('Cal')).toMatchObject({
    started_at: expect.any(Date),
    completed_at: expect.any(Date),
  });
  expect(await stateOf('Abe')).toMatchObject({ status: 'completed', completed_at: expect.any(Date) });

  const clockOut = async () => {
    await button(phone, /Tap to clock out/).tap();
    await typePin('0482');
    await sees(phone, /^Shift ended/);
  };
  await clockOut();
  await sees(phone, 'Jobs: 2 completed');
  await joy.query('update time_entries set clock_out = null where business_id = $1');
  await pullToReload();
  await clockOut();
  await expect
    .poll(() => joy.query('select user_id, clock_out from time_entries where business_id = $1'))
    .toEqual([{ user_id: kit, clock_out: expect.any(Date) }]);
});

test('work of a phone that was restarted without a signal is saved as soon as the signal is back', async () => {
  phone = await demo.phoneOfUser(kit, joy.tzid);
  await card(phone, 'Abe').waitFor();
  await phone.waitForLoadState('networkidle');
  await phone.setOnline(false);
  await phone.reload();
  await button(card(phone, 'Abe'), 'DONE').tap();
  await sees(phone, '1/4 done');
  await phone.waitForLoadState('networkidle');
  await phone.setOnline(true);
  await expect.poll(async () => (await stateOf('Abe')).status).toBe('completed');
});

import { expect, test } from 'vitest';
import { HOME } from './support/business.ts';
import { freshDemo } from './support/demo.ts';
import { untilLocksReleased } from './support/drive.ts';
import { button, leaveAndReturn, sees, sheet } from './support/fingers.ts';
import { card, jobAction, tab } from './support/home.ts';
import { firstCrewBusiness, type FirstCrewBusiness } from './support/firstCrewBusiness.ts';
import type { Phone } from './support/phone.ts';
import { openSetting } from './support/settings.ts';

const demo = freshDemo();

async function turnOnTimers(phone: Phone, jobs: number): Promise<void> {
  await phone.getByRole('switch', { name: 'Automatic job timers' }).tap();
  await button(phone, 'Turn On').tap();
  await sees(phone, `Ready for ${jobs} jobs today and tomorrow.`);
}

/** A time of today, on the business's clock. */
const at = ({ today, tzid }: FirstCrewBusiness, time: string) =>
  new Date(today.toZonedDateTime({ timeZone: tzid, plainTime: time }).epochMilliseconds);

interface Timed {
  status: string;
  started_at: Date | null;
  completed_at: Date | null;
}

const stateOf = async (joy: FirstCrewBusiness, client: string) =>
  (
    await joy.query<Timed>(
      'select j.* from jobs j join clients c on c.id = client_id where j.user_id = $1 and c.name = $2',
      client,
    )
  )[0]!;

const STAYS = `select c.name, round(extract(epoch from departed_at - arrived_at) / 60)::int as minutes
  from job_time_logs l join jobs j on j.id = job_id join clients c on c.id = client_id
  where l.user_id = $1 and removed_at is null order by name`;

const minutesPast = (from: Date, to: Date | null) =>
  to && Math.floor((to.getTime() - from.getTime()) / 60_000);

test('a crew member’s phone times and completes the jobs that it comes to, and clocks them on', async () => {
  const joy = await firstCrewBusiness(demo);
  const kit = await joy.hireKit();
  const phone = await demo.phoneOfUser(kit, joy.tzid, 'AU', { time: '07:00', place: HOME });
  await button(phone, 'Got it').tap();
  await button(phone, 'Settings').tap();
  await turnOnTimers(phone, 4);
  await button(phone, 'Home').tap();

  const start = at(joy, '07:00');
  await phone.moveTo(joy.placeOf('Bea'));
  await expect
    .poll(async () => (await phone.notices()).map(({ atMs }) => minutesPast(start, new Date(atMs))))
    .toEqual([15, 120]);
  expect((await phone.notices())[0]!.title).toMatch(/^1\d Bay St, Enmore up next/);

  await phone.clock.setSystemTime(at(joy, '07:05'));
  await expect
    .poll(async () => minutesPast(start, (await stateOf(joy, 'Bea')).started_at), { timeout: 60_000 })
    .toBe(0);
  await phone.clock.setSystemTime(at(joy, '07:25'));
  await phone.moveTo(joy.placeOf('Abe'));
  await expect.poll(async () => (await stateOf(joy, 'Bea')).status).toBe('completed');
  const { started_at, completed_at } = await stateOf(joy, 'Bea');
  expect(minutesPast(start, started_at)).toBe(0);
  // The app works out a proven departure from the distance driven since. It goes back five minutes at most.
  expect(minutesPast(start, completed_at)).toBeGreaterThanOrEqual(20);
  expect(minutesPast(start, completed_at)).toBeLessThanOrEqual(25);
  await sees(phone, '1/4 done');
  await button(phone, /Tap to clock out/).waitFor(); // the same visit has clocked the worker in
});

test('an owner’s stay between two neighbours is shared out once both are done', async () => {
  const joy = await firstCrewBusiness(demo);
  const phone = await demo.phoneOfUser(joy.Joy, joy.tzid, 'AU', { time: '07:00', place: HOME });
  await card(phone, 'Eve').waitFor();
  await openSetting(phone, 'Job timers and mileage');
  await turnOnTimers(phone, 6);
  await button(phone, 'Back').tap();
  await button(phone, 'Home').tap();
  await phone.moveTo(joy.placeOf('Eve'));
  await expect.poll(async () => (await phone.notices()).length).toBeGreaterThan(0);
  await phone.clock.setSystemTime(at(joy, '08:00'));
  await leaveAndReturn(phone);
  await expect.poll(async () => (await joy.query(STAYS)).length).toBe(1);
  for (const neighbour of ['Eve', 'Flo']) {
    expect((await stateOf(joy, neighbour)).started_at).toBeNull();
    await button(card(phone, neighbour), 'Done').tap();
  }
  // The phone tells of the departure on the way, five minutes later.
  await phone.clock.setSystemTime(at(joy, '08:05'));
  await phone.moveTo(HOME);
  await expect.poll(() => joy.query(STAYS)).toEqual([{ name: 'Eve', minutes: 60 }]);
  await phone.evaluate(untilLocksReleased); // The phone tells of Flo's fence after Eve's.
  await phone.clock.setSystemTime(at(joy, '08:15'));
  await leaveAndReturn(phone);
  await expect
    .poll(() => joy.query(STAYS))
    .toEqual([
      { name: 'Eve', minutes: 30 },
      { name: 'Flo', minutes: 30 },
    ]);
  await tab(phone, /^Completed/).tap();
  for (const neighbour of ['Eve', 'Flo']) {
    await jobAction(phone, neighbour, 'Job times');
    await sees(sheet(phone), /shared with neighbours/);
    await button(sheet(phone), 'Close').tap();
  }
});

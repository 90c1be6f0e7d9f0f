import { beforeEach, expect, test } from 'vitest';
import { rainyWeekBusiness } from './support/rainyWeekBusiness.ts';
import { freshDemo } from './support/demo.ts';
import { button, sees, sheet, shownShare } from './support/fingers.ts';
import { card, pickFromMonth, planTheDay, stepDays } from './support/home.ts';
import type { Phone } from './support/phone.ts';

const demo = freshDemo();
let bea: Awaited<ReturnType<typeof rainyWeekBusiness>>;
let phone: Phone;

beforeEach(async () => {
  bea = await rainyWeekBusiness(demo);
  phone = await bea.phone();
  await card(phone, 'Ada').waitFor();
});

const tap = (name: string | RegExp) => button(sheet(phone), name).tap();
const clientsOn = (day: number) => expect.poll(() => bea.clientsOn(day));
const closed = () => phone.getByRole('dialog').waitFor({ state: 'detached' });
const pickDay = (days: number) => pickFromMonth(phone, bea.today, days);

/** Such as "Wed 30 Dec". */
const shortDay = (days: number) =>
  bea.today
    .add({ days })
    .toLocaleString('en-AU', { weekday: 'short', day: 'numeric', month: 'short' })
    .replace(',', '');

/** Opens the sheet, ticks only these clients, or leaves all ticked, and taps "Next". */
async function move(...clients: string[]) {
  await planTheDay(phone, /^Bulk reschedule/);
  if (clients.length) await tap('Deselect all');
  for (const client of clients) await phone.getByRole('checkbox', { name: new RegExp(`^${client},`) }).tap();
  await tap('Next');
  await sees(phone, /^Where should/);
}

async function expectNoSwap() {
  expect(await phone.getByText('Swap with another day').count()).toBe(0);
}

test('a leftover is pushed to today, and neither a past day nor one person’s jobs can be swapped', async () => {
  await stepDays(phone, -1);
  await card(phone, 'Ned').waitFor();
  await move();
  await expectNoSwap();
  await tap(/push the rest along/);
  await tap('Move 1 job');
  await tap('Done');
  await stepDays(phone, 1);
  await card(phone, 'Ned').waitFor();

  await phone.getByText('Al (2)').tap();
  await move();
  await sees(phone, 'Where should these 2 jobs go?');
  await expectNoSwap();
});

test('two jobs push a full day along past the day off, and undo brings all back', async () => {
  await move('Ada', 'Ben');
  await sees(phone, 'Swap with another day shows when every job is ticked.');
  await tap(/^Tomorrow, and push the rest along/);
  await sees(phone, /^2 other jobs/);
  await tap('Show list');
  await sees(phone, /Ian: stays on/);
  await tap('Move 2 jobs');
  await sees(phone, '4 jobs moved. Across 2 days.');
  await clientsOn(1).toBe('Ian Ada Ben');
  await clientsOn(3).toBe('Ida Gil Hana');

  await tap('Undo');
  await closed();
  await clientsOn(0).toBe('Ada Ben Cal Eve Fay Guy');
  await clientsOn(1).toBe('Gil Hana Ian');
  await card(phone, 'Ben').waitFor();
});

test('a move that loses the line moves nothing and says so, and can be made again', async () => {
  await move('Ada', 'Ben');
  await tap(/^Tomorrow, and push the rest along/);
  const cut = demo.backend.faults.next({ path: '/rest/v1/rpc/move_visits' }, 'cut', { times: Infinity });
  await tap('Move 2 jobs');
  await sees(phone, /^No connection\. Nothing was changed/);
  cut.release();
  await tap('Move 2 jobs');
  await sees(phone, '4 jobs moved. Across 2 days.');
  await clientsOn(1).toBe('Ian Ada Ben');
  await tap('Done');

  await phone.setOnline(false);
  await planTheDay(phone, /^Bulk reschedule/);
  await sees(phone, 'You are offline. You can look, but moving jobs needs internet.');
  await tap('Next');
  await tap(/^Find the best free spots/);
  await sees(phone, 'Online Required');
});

test('a weekly client gets a new day from now on', async () => {
  await move('Cal');
  await tap(/^Pick a day/);
  await pickDay(3);
  await sees(phone, `Their next visit stays on ${shortDay(7)}.`);
  await phone.getByRole('radio', { name: /^Move every visit from now on/ }).tap();
  await tap('Next');
  await sees(phone, 'Undo will not be offered');
  await tap('Move 1 job');
  await sees(phone, '1 series now repeats on the new day.');
  await clientsOn(3).toBe('Ida Cal');
  await clientsOn(10).toBe('Cal');
  await clientsOn(7).toBe('');
});

test('who comes to the day of their next visit is there twice, unless that moves on too', async () => {
  await move('Cal');
  await tap(/^Pick a day/);
  await pickDay(7);
  const every = phone.getByRole('radio', { name: /^Move every visit from now on/ });
  await expect.poll(() => shownShare(every)).toBe(1);

  // The arrow stays in place, whether a month has four, five or six weeks.
  const later = button(sheet(phone), 'Next month');
  await later.tap();
  const place = await later.boundingBox();
  for (let month = 0; month < 5; month += 1) await later.tap();
  expect(await later.boundingBox()).toEqual(place);

  await tap('Next');
  const warning = `Two visits on ${shortDay(7)}: Cal.`;
  await sees(phone, warning);
  await tap('Where');
  await every.tap();
  await tap('Next');
  await sees(phone, 'Undo will not be offered');
  expect(await phone.getByText(warning).count()).toBe(0);
});

test('two days trade their jobs', async () => {
  await move();
  await tap(/^Swap with another day/);
  await pickDay(0);
  await sees(phone, 'Pick a different day');
  await pickDay(3);
  await tap('Next');
  await sees(phone, '• 2 of Al’s.');
  await tap('Swap the two days');
  await sees(phone, '7 jobs moved. Across 2 days.');
  await clientsOn(0).toBe('Ida');
  await clientsOn(3).toBe('Ada Ben Cal Eve Fay Guy');
});

test.each([/^Bulk reschedule/, 'Assign jobs'])(
  'on a small phone the list of “%s” scrolls behind its button',
  async (action) => {
    await phone.setViewportSize({ width: 375, height: 667 });
    await planTheDay(phone, action);
    await phone.getByRole('checkbox').first().waitFor();
    await expect.poll(() => shownShare(button(sheet(phone), 'Next'))).toBe(1);
  },
);

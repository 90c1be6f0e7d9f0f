/*
 * Works the calendar as an owner does: moving visits between days, swiping, switching views, and
 * moving a visit without a network. Days are given as offsets from today, and `column` turns an
 * offset into the group that shows that day. A move takes two steps, a long touch that picks the
 * card up and a tap on a numbered slot. `clientsOn` and `leftEdgeOf` return polls that check
 * nothing until a matcher such as `toBe` is called on them and awaited.
 */
import type { Locator } from 'playwright-core';
import { Temporal } from 'temporal-polyfill';
import { expect, test } from 'vitest';
import { businesses } from '../local/demo/businesses.ts';
import { fromMenu } from './support/clientList.ts';
import { freshDemo } from './support/demo.ts';
import { button, drag, sheet, touch } from './support/fingers.ts';
import type { Phone } from './support/phone.ts';

/**
 * The tests count on the demo's first state: Frank, Chloe and Arthur are expected on day 2 in the
 * last test too, although the first one has moved them.
 */
const demo = freshDemo();

const card = (within: Phone | Locator, client: string) => button(within, new RegExp(`^${client}`));
/**
 * The tests take this text as the sign that the jobs have loaded, both on opening and after a
 * move.
 */
const loaded = (phone: Phone) => phone.getByText('Capacity includes estimated travel').waitFor();

/**
 * Today is taken in the time zone of the business, as the machine that runs the tests may already
 * have another date.
 */
const dateIn = (days: number) => Temporal.Now.plainDateISO(businesses.AU.business.tzid).add({ days });

/** The column of the day so many days from today. */
function column(phone: Phone, days: number): Locator {
  // The name is a weekday and a day of the month. Without `exact`, "Mon 1" would also find "Mon
  // 15" two weeks later.
  const date = dateIn(days);
  return phone.getByRole('group', {
    name: `${date.toLocaleString('en-AU', { weekday: 'short' })} ${date.day}`,
    exact: true,
  });
}

/** The first names on a day's cards, after its header. */
const clientsOn = (phone: Phone, days: number) =>
  expect.poll(async () => {
    // The first button is the day's header, hence the slice. A day without cards gives an empty
    // text, and so does a column that is not on the page.
    const texts = await column(phone, days).getByRole('button').allInnerTexts();
    return texts
      .slice(1)
      .map((text) => text.split(/\s/)[0])
      .join(' ');
  });

/**
 * 0 means that the day is the first one in view. While the column is missing, the value is
 * undefined and the poll goes on.
 */
const leftEdgeOf = (phone: Phone, days: number) =>
  expect.poll(async () => (await column(phone, days).boundingBox())?.x);

async function openCalendar(phone: Phone) {
  await fromMenu(phone, 'Calendar');
  await loaded(phone);
}

async function pickUp(phone: Phone, job: Locator) {
  // The finger stays down until the hint shows, as a shorter touch could count as a tap, which
  // opens the job.
  const finger = await touch(phone, job);
  await phone.getByText('Tap a slot to move').waitFor();
  await finger.lift();
}

async function move(phone: Phone, client: string, from: number, to: number, position: number) {
  await pickUp(phone, card(column(phone, from), client));
  // The `$` keeps position 1 from matching position 10 as well.
  await button(column(phone, to), new RegExp(`position ${position}$`)).tap();
}

test('the owner rearranges the next days, and they stay so', async () => {
  const phone = await demo.phoneOf('owner');
  await openCalendar(phone);
  await leftEdgeOf(phone, 0).toBe(0);
  await clientsOn(phone, 2).toBe('Frank Chloe Arthur');

  // A tap on a card cancels the move, and opens nothing.
  await pickUp(phone, card(column(phone, 2), 'Chloe'));
  await card(column(phone, 3), 'Samuel').tap();
  await phone.getByText('Tap a slot').waitFor({ state: 'hidden' });
  expect(await phone.getByRole('dialog').count()).toBe(0);

  // Positions count the slots while Frank is still in the list. Slot 3 is the one after Chloe and
  // before Arthur, so he ends up second, not third.
  await move(phone, 'Frank', 2, 2, 3);
  await clientsOn(phone, 2).toBe('Chloe Frank Arthur');
  await loaded(phone);

  await move(phone, 'Arthur', 2, 3, 1);
  await button(phone, 'Just This One').tap();
  await phone.getByText('Tell the client?').waitFor();
  await button(phone, 'Notify').tap();
  // The sheet is closed without going on to the message. The move to the other day has to hold all
  // the same.
  await button(phone, 'Next · 1 ticked').waitFor();
  await button(sheet(phone), 'Close').tap();
  await clientsOn(phone, 3).toBe('Arthur Samuel Ruth Lakshmi Little');

  await card(column(phone, 2), 'Chloe').tap();
  await phone.getByRole('textbox', { name: 'Price' }).fill('275');
  await button(phone, 'Save').tap();
  await column(phone, 2).getByText('$275').waitFor();

  await phone.reload();
  // The fault repeats without end, so that further attempts of the app fail too and the Retry
  // button stays until the reset. What shows after that was loaded anew, and so proves that the
  // moves were stored.
  demo.backend.faults.next({ path: '/rest/v1/rpc/get_team_directory' }, 'cut', { times: Infinity });
  await openCalendar(phone);
  const retry = button(phone, 'Could not load crew Retry');
  await retry.waitFor();
  demo.backend.faults.reset();
  await retry.tap();
  await clientsOn(phone, 2).toBe('Chloe Frank');
  await clientsOn(phone, 3).toBe('Arthur Samuel Ruth Lakshmi Little');

  await button(phone, 'Tess').tap();
  await clientsOn(phone, 3).toBe('Arthur');
  // This choice replaces the one before: Arthur, who was listed under Tess, is gone.
  await button(phone, 'Unassigned').tap();
  await clientsOn(phone, 3).toBe('Samuel');
});

test('the chosen day stays in view through swipes, widths, the month and a far jump', async () => {
  const phone = await demo.phoneOf('owner');
  await openCalendar(phone);

  // The swipe starts on a card, and must scroll the strip instead of opening or moving the job. It
  // has to come to rest with day 2 exactly at the edge.
  await drag(phone, card(column(phone, 3), 'Samuel'), -165);
  await leftEdgeOf(phone, 2).toBe(0);
  // The `\D` after the number keeps day 1 from matching a button for day 15.
  await button(phone, new RegExp(`^${dateIn(2).day}\\D.*Choose date`)).waitFor();

  // The strip is still scrolling when a wider one takes its place.
  await button(phone, 'Next seven days').tap();
  await button(phone, 'Previous seven days').tap();
  await button(phone, 'Detail').tap();
  // The poll below would pass at the first right value, so a late scroll gets half a second to
  // show itself before it.
  await phone.waitForTimeout(500);
  await column(phone, 2).getByText('Chloe Rennick').waitFor();
  await leftEdgeOf(phone, 2).toBe(0);

  await button(phone, 'Month').tap();
  await phone.getByText(/^3 jobs · /).waitFor();
  // Picking up a card in the month leads to the strip with its day at the edge, where there are
  // slots to tap. Going back to the month drops the move.
  await pickUp(phone, card(phone, 'Chloe'));
  await leftEdgeOf(phone, 2).toBe(0);
  await button(phone, 'Month').tap();
  await phone.getByText('Tap a slot').waitFor({ state: 'hidden' });

  // Seven months ahead there are no jobs for the chosen day. The way back to today must load the
  // near days again.
  for (let month = 0; month < 7; month++) await button(phone, 'Next month').tap();
  await phone.getByText('No jobs scheduled for this day.').waitFor();
  await button(phone, 'Week').tap();
  await button(phone, 'Today').tap();
  await leftEdgeOf(phone, 0).toBe(0);
  await card(column(phone, 0), 'Margaret').waitFor();
});

test('a visit moved without a network shows on its new day, and reaches the backend later', async () => {
  const phone = await demo.phoneOf('owner');
  await openCalendar(phone);
  // The network goes after the calendar has loaded, so the phone has jobs saved to show.
  await phone.setOnline(false);

  await move(phone, 'Chloe', 2, 3, 2);
  await phone.getByText('Move saved on this phone.').waitFor();
  await phone.getByText('Showing saved jobs.').waitFor();
  await clientsOn(phone, 2).toBe('Frank Arthur');
  await card(column(phone, 3), 'Chloe').waitFor();

  await phone.setOnline(true);
  // The cast to text gives year, month and day with hyphens, the same form as `toString` of a
  // plain date.
  const storedDay = async () => {
    const { rows } = await demo.backend.regions.AU.db.query(
      `select scheduled_date::text from jobs where service_type = 'Pressure washing' and status = 'pending'`,
    );
    return rows[0].scheduled_date;
  };
  await expect.poll(storedDay).toBe(dateIn(3).toString());
  // Once the backend has the new day, freshly loaded jobs must not put Chloe back on the old one.
  await loaded(phone);
  await card(column(phone, 3), 'Chloe').waitFor();
});

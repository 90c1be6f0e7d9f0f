import type { Locator } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import { fromMenu } from './support/clientList.ts';
import { freshDemo } from './support/demo.ts';
import { button, sheet } from './support/fingers.ts';
import { card } from './support/home.ts';
import type { Phone } from './support/phone.ts';
import { usualBusiness } from './support/usualBusiness.ts';

const demo = freshDemo();
let phone: Phone;

beforeEach(async () => {
  phone = await (await usualBusiness(demo)).phoneOf('Sam');
  await button(phone, 'Tom (2)').waitFor();
});

test('the alerts come and go without moving a card from under the thumb', async () => {
  const flash = button(phone, /needs finishing.*View$/);
  const norasPlace = async () => (await card(phone, 'Nora').boundingBox())!.y;
  const counting = demo.backend.faults.next({ path: '/rest/v1/rpc/hours_request_count' }, 'stall');
  await phone.reload();
  await button(phone, 'Tom (2)').waitFor();
  const place = await norasPlace();

  counting.release();
  await flash.waitFor();
  expect(await norasPlace()).toBe(place);
  await phone.clock.fastForward(4000);
  await flash.waitFor({ state: 'hidden' });
  expect(await norasPlace()).toBe(place);
});

test('on a small phone the day and its actions keep to one line', async () => {
  await phone.getByText(/°C$/).waitFor();
  await phone.setViewportSize({ width: 340, height: 700 });
  const top = async (id: string) => (await phone.getByTestId(id).boundingBox())!.y;
  await expect.poll(async () => (await top('run-plan-day')) - (await top('run-date'))).toBe(0);
});

test('in a wide window the run and the sheets are a column, and the calendar takes the room', async () => {
  await phone.setViewportSize({ width: 1280, height: 800 });
  const placeOf = async (part: Locator) => (await part.boundingBox())!;
  expect((await placeOf(card(phone, 'Nora'))).width).toBeLessThan(720);
  await fromMenu(phone, 'Calendar');
  const chooseDate = button(phone, /Choose date$/);
  await chooseDate.waitFor();
  expect((await placeOf(phone.getByRole('heading', { name: 'Calendar' }))).x).toBeLessThan(100);
  await chooseDate.tap();
  const title = sheet(phone).getByRole('heading').first();
  // The title has no place while the sheet is still coming in.
  await expect.poll(async () => (await title.boundingBox())?.width).toBeLessThan(640);
});

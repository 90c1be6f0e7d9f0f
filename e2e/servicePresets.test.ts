import { expect, test } from 'vitest';
import { freshDemo } from './support/demo.ts';
import { button, enter, sees, sheet } from './support/fingers.ts';
import { comingVisitsBusiness } from './support/comingVisitsBusiness.ts';
import { openSetting } from './support/settings.ts';

const demo = freshDemo();

test('an owner raises a price, also for the visits of a series, and adds a service once', async () => {
  const jo = await comingVisitsBusiness(demo);
  const phone = await jo.phoneOf('Jo');
  await openSetting(phone, 'Services');
  await button(phone, /^Mowing/).tap();
  await enter(sheet(phone).getByLabel('Price'), '55');
  await button(sheet(phone), 'SAVE').tap();
  await button(phone, 'Update 3').tap();
  await sees(phone, 'Updated 3 job(s) to $55.');
  expect(await jo.visitsOf('Cal')).toEqual(['4 55', '11 55', '18 55']);
  expect(await jo.visitsOf('Dee')).toEqual(['5 50']);

  await button(phone, 'Add Service Preset').tap();
  await enter(sheet(phone).getByLabel(/name/i), 'Edging');
  await enter(sheet(phone).getByLabel('Price'), '20');
  await button(sheet(phone), 'ADD').dblclick();
  await button(phone, /^Edging/).waitFor();
  await phone.reload();
  await openSetting(phone, 'Services');
  await button(phone, /^Edging/).waitFor();
  expect(await button(phone, /^Edging/).count()).toBe(1);
});

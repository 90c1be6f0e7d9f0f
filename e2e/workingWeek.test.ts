import { expect, test } from 'vitest';
import { freshDemo } from './support/demo.ts';
import { button, enter, sees, sheet } from './support/fingers.ts';
import { comingVisitsBusiness } from './support/comingVisitsBusiness.ts';
import { openSetting, untilSaved } from './support/settings.ts';

const demo = freshDemo();

test('an owner finds a setting, takes a day off, and its visits go to the next day', async () => {
  const jo = await comingVisitsBusiness(demo);
  const phone = await jo.phoneOf('Jo');
  await button(phone, 'Settings').tap();
  await button(phone, 'Hours and days. 07:30 start · 8 h/day').waitFor();
  const rows = phone.getByRole('button', { name: /^(Hours and days|Bank details and tax|Team)\b/ });
  expect(await rows.count()).toBe(3);
  const search = phone.getByLabel('Search settings...');
  await enter(search, 'taxes');
  await expect.poll(() => rows.count()).toBe(1);
  await button(phone, /^Bank details and tax/).waitFor();
  await enter(search, '');

  await button(phone, /^Hours and days/).tap();
  await phone.getByRole('switch', { name: 'Customise Days' }).tap();
  const dayOff = jo.today.add({ days: 2 }).toLocaleString('en-AU', { weekday: 'long' });
  await phone.getByRole('switch', { name: dayOff }).tap();
  await untilSaved(phone);
  await sees(sheet(phone), new RegExp(`^3 visits on ${dayOff}: 2 can move; 1 stay booked\\.`));
  await button(sheet(phone), 'Move them').tap();
  await sees(phone, 'Moved 2 visits. 1 stayed booked.');
  expect(await Promise.all([jo.visitsOf('Abe'), jo.visitsOf('Ann'), jo.visitsOf('Ben')])).toEqual([
    ['3 50'],
    ['3 50'],
    ['2 110'],
  ]);
});

test('a start of day that was typed offline is saved once the phone is online', async () => {
  const jo = await comingVisitsBusiness(demo);
  const phone = await jo.phoneOf('Jo');
  await openSetting(phone, 'Hours and days');
  await phone.setOnline(false);
  await enter(phone.getByLabel('Start of Day'), '645');
  await sees(phone, /^Couldn’t reach the server/);
  await phone.setOnline(true);
  await untilSaved(phone);
  await phone.reload();
  await button(phone, 'Settings').tap();
  await button(phone, 'Hours and days. 06:45 start · 8 h/day').waitFor();
});

test('hours that arrive after the settings were left still show above the run', async () => {
  const phone = await demo.phoneOf('owner');
  await sees(phone, / \/ 24h/);
  await openSetting(phone, 'Hours and days');
  const save = demo.backend.faults.next({ path: '/rest/v1/user_schedules', method: 'POST' }, 'stall');
  await phone.getByRole('switch', { name: 'Customise Days' }).tap();
  await enter(phone.getByLabel('Standard Daily Limit'), '6');
  await button(phone, 'Back').tap();
  await phone.getByRole('button', { name: 'Home', exact: true }).last().tap();
  await sees(phone, / \/ 24h/);
  save.release();
  await sees(phone, / \/ 18h/);
});

import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';
import { freshDemo } from './support/demo.ts';
import { button, enter, sees, sheet } from './support/fingers.ts';
import { usualBusiness } from './support/usualBusiness.ts';
import type { Phone } from './support/phone.ts';
import { addCrewWeek, openCrewWeek } from './support/crewWeek.ts';
import { savedBy } from './support/taxScreen.ts';

const demo = freshDemo();

/** The columns of the file that a tap on "Export CSV" downloads. */
async function exportedColumns(phone: Phone): Promise<string[]> {
  const text = await savedBy(phone, button(phone, 'Export CSV').first());
  return text.split('\n')[0]!.split(',');
}

test('an owner corrects a shift, adds and deletes one, and exports the hours', async () => {
  const sam = await usualBusiness(demo);
  await addCrewWeek(sam);
  const phone = await sam.phoneOf('Sam');
  await openCrewWeek(phone, 'Timesheets');
  const tom = phone.getByRole('group', { name: 'Tom' });
  const field = (name: RegExp): Locator => sheet(phone).getByRole('textbox', { name });

  await sees(tom, '14h 0m');
  await sees(tom, '$420.00');
  await sees(tom, '3h 45m booked · 5h 30m on-site (1h 45m over)');

  await button(tom, /^Tue.*from job times/).tap();
  expect(await field(/^Clock In/).inputValue()).toBe('07:00');
  expect(await field(/^Clock Out/).inputValue()).toBe('');
  await enter(field(/^Clock Out/), '1530');
  await button(sheet(phone), 'Save').tap();
  await sees(tom, '19h 0m');
  await sees(tom, '$570.00');

  await button(tom, 'Add a shift (4 days with nothing recorded)').tap();
  await button(sheet(phone), /^Thu/).tap();
  await enter(field(/^Clock In/), '2200');
  await field(/^Clock Out/).fill('0200');
  await button(sheet(phone), 'Save').tap();
  await sees(phone, /turn on 'Ends next day'/);
  await sheet(phone).getByRole('switch', { name: 'Ends next day' }).tap();
  await button(sheet(phone), 'Save').tap();
  await sees(tom, '$690.00');

  await button(tom, /^Thu/).tap();
  await button(sheet(phone), 'Delete Entry').tap();
  await button(sheet(phone), 'Delete').tap();
  await sees(tom, '$570.00');
  await sees(tom, 'Add a shift (4 days with nothing recorded)');

  const columns = await exportedColumns(phone);
  expect(columns).toHaveLength(11);

  const ana = await sam.phoneOf('Ana');
  await openCrewWeek(ana, 'Timesheets');
  await sees(ana, '19h 0m');
  const isSecret = (column: string) => ['working_min', 'hourly_rate', 'pay'].includes(column);
  expect(await exportedColumns(ana)).toEqual(columns.filter((column) => !isSecret(column)));
  expect(await ana.getByText('$').filter({ visible: true }).count()).toBe(0);
});

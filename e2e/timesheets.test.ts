import { readFile } from 'node:fs/promises';
import type { Locator } from 'playwright-core';
import { Temporal } from 'temporal-polyfill';
import { expect, test } from 'vitest';
import { freshDemo } from './support/demo.ts';
import { button, enter, sees, sheet } from './support/fingers.ts';
import { ownedBy, samsBusiness, type SamsBusiness } from './support/samsBusiness.ts';
import type { Phone } from './support/phone.ts';

const demo = freshDemo();

/** Days of the week before last, from its Monday on, as `days` counts them. */
const weekBeforeLast = ({ days }: SamsBusiness) => {
  const monday = 1 - Temporal.PlainDate.from(days.date(0)).dayOfWeek - 14;
  return [0, 1, 2, 3, 4, 5, 6].map((day) => monday + day);
};

/** Tom's work of that week: a whole shift, one that he never ended, and a day without the clock. */
async function addWork(sam: SamsBusiness): Promise<void> {
  const [monday, tuesday, wednesday] = weekBeforeLast(sam) as [number, number, number];
  const { Sam, Tom } = sam.ids;
  const shift = (day: number, minutes?: number) => ({
    business_id: Sam,
    user_id: Tom,
    scheduled_date: sam.days.date(day),
    clock_in: sam.days.moment(day, 0),
    clock_out: minutes ? sam.days.moment(day, minutes) : null,
    source: 'crew' as const,
  });
  const job = (day: number, start: number, end: number, duration_minutes: number) => ({
    client_id: sam.clientId('Nora'),
    service_type: 'Mowing',
    price: 60,
    duration_minutes,
    scheduled_date: sam.days.date(day),
    assigned_to: Tom,
    status: 'completed' as const,
    payment_status: 'paid' as const,
    started_at: sam.days.moment(day, start),
    completed_at: sam.days.moment(day, end),
  });
  await sam.add('time_entries', [shift(monday, 480), shift(tuesday)]);
  await sam.add(
    'jobs',
    ownedBy(Sam, [
      job(monday, 60, 120, 45),
      job(tuesday, 60, 210, 120),
      job(wednesday, 120, 180, 30),
      job(wednesday, 210, 270, 30),
    ]),
  );
}

async function openThatWeek(phone: Phone): Promise<void> {
  await button(phone, /^Menu/).tap();
  await button(sheet(phone), 'Timesheets').tap();
  await button(phone, 'Last Week').tap();
  await button(phone, 'Previous week').tap();
}

/** The columns of the file that a tap on "Export CSV" downloads. */
async function exportedColumns(phone: Phone): Promise<string[]> {
  const [download] = await Promise.all([
    phone.waitForEvent('download'),
    button(phone, 'Export CSV').first().tap(),
  ]);
  const text = await readFile(await download.path(), 'utf8');
  return text.split('\n')[0]!.split(',');
}

test('an owner corrects a shift, adds and deletes one, and exports the hours', async () => {
  const sam = await samsBusiness(demo);
  await addWork(sam);
  const phone = await sam.phoneOf('Sam');
  await openThatWeek(phone);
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
  await openThatWeek(ana);
  await sees(ana, '19h 0m');
  const isSecret = (column: string) => ['working_min', 'hourly_rate', 'pay'].includes(column);
  expect(await exportedColumns(ana)).toEqual(columns.filter((column) => !isSecret(column)));
  expect(await ana.getByText('$').filter({ visible: true }).count()).toBe(0);
});

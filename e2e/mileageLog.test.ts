import { readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { fromMenu } from './support/clientList.ts';
import { drivingBusiness } from './support/drivingBusiness.ts';
import { freshDemo } from './support/demo.ts';
import { button, drag, enter, sees, sheet } from './support/fingers.ts';
import { pickFromMonth } from './support/home.ts';
import { tripCard } from './support/mileage.ts';
import { photoOf } from './support/photo.ts';

const demo = freshDemo();

test('the owner adds a drive, and takes the tax year to the accountant', async () => {
  const dee = await drivingBusiness(demo);
  // In early July, the drives of ten days ago are in the last tax year.
  const isAllThisYear = dee.today.month !== 7 || dee.today.day > 10;
  const deduction = `Mileage deduction: ${isAllThisYear ? '45.0 km × 88¢/km = $39.60' : '13.0 km × 88¢/km = $11.44'}`;
  const phone = await dee.phoneOf('Dee');
  await fromMenu(phone, 'Mileage');
  await button(phone, 'Yes, a place of business').tap();
  await sees(phone, 'Start location: a place of business');

  await button(phone, 'Add a trip').tap();
  await button(sheet(phone), /^From,/).tap();
  await button(sheet(phone), /^Home/).tap();
  await button(sheet(phone), /^To,/).tap();
  await enter(phone.getByLabel('Search clients and addresses'), 'tool');
  await button(sheet(phone), /^Tool Shed/).tap();
  await sees(sheet(phone), /^Road distance from the map/);
  expect(await phone.getByLabel('Kilometres').inputValue()).toBe('12.5');
  await enter(phone.getByLabel('Kilometres'), '13');
  await button(sheet(phone), 'Save').tap();
  await sees(tripCard(phone, '→ Tool Shed'), '13.0 km');

  await button(phone, /Choose a day$/).tap();
  await pickFromMonth(phone, dee.today, -10);
  for (const title of ['Home → Fay', 'Fay → Hugo', 'Hugo → Home'])
    await sees(tripCard(phone, title), 'Counted · change');
  await sees(tripCard(phone, 'Ines → Jon'), 'Own car: not in the business total');

  await button(phone, 'More').tap();
  await button(sheet(phone), 'Vehicles').tap();
  await button(sheet(phone), 'Add a vehicle').tap();
  await enter(sheet(phone).getByLabel(/^Name/), 'Ute');
  await button(sheet(phone), 'Save').tap();
  await sees(sheet(phone), 'Default');
  await button(sheet(phone), 'Close').tap();

  await button(phone, 'More').tap();
  await button(sheet(phone), 'Report and export').tap();
  await sees(sheet(phone), deduction);
  await button(sheet(phone), /^Start of year/).tap();
  await enter(sheet(phone).getByLabel('Odometer reading'), '40,210');
  const buffer = await photoOf(phone, ['40210 km']);
  await button(sheet(phone), 'Add a photo of the odometer').tap();
  const [chooser] = await Promise.all([
    phone.waitForEvent('filechooser'),
    button(sheet(phone), 'Gallery').tap(),
  ]);
  await chooser.setFiles({ name: 'odometer.png', mimeType: 'image/png', buffer });
  await sees(sheet(phone), 'Photo added');
  await button(sheet(phone), 'Save').tap();
  await sees(sheet(phone), /^40,210 km on 1 Jul/);
  const [download] = await Promise.all([
    phone.waitForEvent('download'),
    button(sheet(phone), 'Export CSV').tap(),
  ]);
  expect(download.suggestedFilename()).toMatch(/^Tavrel-mileage-.*\.csv$/);
  const table = await readFile(await download.path(), 'utf8');
  expect(table.includes(',Ines,Jon,Mowing for Jon,2.99,road distance,Business,,Kit,88,No,No\n')).toBe(
    isAllThisYear,
  );
  expect(table).toContain(
    'Tool Shed, 11 Bay St, Enmore",Job for Tool Shed,13.00,entered,Business,,Dee,88,Yes,No\n',
  );
  expect(table).toContain(',40210,year_start,Yes\n');

  await button(sheet(phone), 'Close').tap();
  await button(phone, 'Back').tap();
  await fromMenu(phone, 'Tax');
  await sees(phone, deduction);
});

test('each member sees their part of the log', async () => {
  const dee = await drivingBusiness(demo);
  await dee.query(
    "update jobs set status = 'completed' where user_id = $1 and scheduled_date = $2",
    dee.days.date(0),
  );
  const lou = await dee.phoneOf('Lou');
  await fromMenu(lou, 'Mileage');
  await sees(lou, 'Fay → Hugo');
  await drag(lou, tripCard(lou, 'Fay → Hugo'), 150);
  await sees(lou, 'Trip approved');
  await button(lou, 'More').tap();
  await button(sheet(lou), 'Vehicles').waitFor();
  expect(await button(sheet(lou), 'Report and export').count()).toBe(0);

  // The app fills in the last two weeks once today is shown.
  const kitsTrips = async () =>
    (await dee.query('select 1 from mileage_trips where user_id = $1 and driver_id = $2', dee.ids.Kit))
      .length;
  await expect.poll(kitsTrips).toBe(1);

  const kit = await dee.phoneOf('Kit');
  await button(kit, 'Settings').tap();
  await button(kit, 'My trips').tap();
  await sees(kit, 'No trips recorded for you on this day.');
  await button(kit, /Choose a day$/).tap();
  await pickFromMonth(kit, dee.today, -10);
  await sees(kit, 'Ines → Jon');
  await sees(kit, '2.99 km');
  expect(await tripCard(kit, 'Ines → Jon').count()).toBe(0);
  expect(await button(kit, 'Add a trip').count()).toBe(0);
});

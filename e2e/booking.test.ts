import { beforeEach, expect, test } from 'vitest';
import { addBookingClients } from './support/bookingClients.ts';
import { freshDemo } from './support/demo.ts';
import { button, sees, sheet } from './support/fingers.ts';
import { card, jobAction, expectListed, stepDays } from './support/home.ts';
import type { Phone } from './support/phone.ts';
import { usualBusiness, type UsualBusiness } from './support/usualBusiness.ts';
import {
  confirm,
  field,
  untilChosen,
  untilClosed,
  lockAt,
  pickClient,
  pickCrew,
  pickDay,
  pickSamOn,
  tapNewJob,
  tap,
  typeService,
  wizard,
} from './support/wizard.ts';

const demo = freshDemo();
let sam: UsualBusiness;
let phone: Phone;

/** For the app's start on a busy machine. */
const START_MS = 40_000;

beforeEach(async () => {
  sam = await usualBusiness(demo);
  await addBookingClients(sam);
  phone = await atHome('Sam');
});

async function atHome(member: 'Sam' | 'Ana'): Promise<Phone> {
  const opened = await sam.phoneOf(member);
  await card(opened, 'Nora').waitFor({ timeout: START_MS });
  return opened;
}

async function restart(): Promise<void> {
  await phone.reload();
  await card(phone, 'Nora').waitFor({ timeout: START_MS });
}

const day = (fromToday: number) => sam.days.date(fromToday);

interface Visit {
  /** In days from today. */
  day: number;
  service_type: string;
  price: number;
  sort_order: number;
  fixed_start_time: string | null;
}

/** A client's open visits, as the backend has them. */
const visitsOf = (client: string) =>
  sam.query<Visit>(
    `select j.scheduled_date - $3::date as day, j.service_type, j.price::float, j.sort_order, j.fixed_start_time
     from jobs j join clients c on c.id = j.client_id
     where j.user_id = $1 and c.name = $2 and j.status = 'pending' and not j.archived order by day`,
    client,
    day(0),
  );

/** The days of a client's next four visits. */
const daysOf = (client: string) =>
  expect.poll(async () => (await visitsOf(client)).slice(0, 4).map((visit) => visit.day));

async function hedgingAtTimeStep(on: Phone, client: string, fromToday: number): Promise<void> {
  await tapNewJob(on);
  await pickClient(on, client);
  await tap(on, 'Hedging');
  await tap(on, 'Next');
  await pickSamOn(on, day(fromToday));
}

async function rescheduleTo(on: Phone, client: string, fromToday: number): Promise<void> {
  await jobAction(on, client, 'Reschedule');
  await pickDay(on, day(fromToday));
  await tap(on, 'Next');
}

/** The clients and services are on the phone once the wizard has shown them. */
async function goOffline(): Promise<void> {
  await tapNewJob(phone);
  await pickClient(phone, 'Uma');
  await button(wizard(phone), 'Mowing').waitFor();
  await tap(phone, 'Close');
  await untilClosed(phone);
  await phone.setOnline(false);
}

test('a regular is booked with what they always have', async () => {
  await tapNewJob(phone);
  await pickClient(phone, 'Wes');
  await untilChosen(phone, 'Mowing');
  expect(await field(phone, 'Price').inputValue()).toBe('55');
  expect(await field(phone, 'Duration').inputValue()).toBe('40');
  await tap(phone, 'Next');
  await tap(phone, 'Find slot');
  await pickCrew(phone);
  await pickDay(phone, day(2));
  await sees(wizard(phone), 'No jobs booked');
  await tap(phone, 'Next');
  await tap(phone, /^Start of Day/);
  await confirm(phone);

  await sees(phone, /^Booked for /);
  await expectListed(phone).toBe('Wes');
  expect(await visitsOf('Wes')).toMatchObject([{ day: 2, service_type: 'Mowing', price: 55 }]);
});

test('a series has the rhythm of its service, and stops after so many visits', async () => {
  await tapNewJob(phone);
  await pickClient(phone, 'Uma');
  await tap(phone, 'Mowing');
  await tap(phone, 'Next');
  await untilChosen(phone, 'Fortnightly');
  await tap(phone, /When should it stop/);
  await field(phone, 'After X visits').fill('4');
  await tap(phone, 'Find slot');
  await pickSamOn(phone, day(1));
  await tap(phone, /^End of Day/);
  await confirm(phone);

  await untilClosed(phone);
  const visits = await visitsOf('Uma');
  expect(visits.map((visit) => visit.day)).toEqual([1, 15, 29, 43]);
  expect(visits[0]).toMatchObject({ sort_order: 4 });
});

test('an interrupted booking is resumed with its second address', async () => {
  await tapNewJob(phone);
  await pickClient(phone, 'Rae');
  await tap(phone, 'Hedging');
  await tap(phone, 'Shop');
  await untilChosen(phone, 'Shop');
  await restart();

  await tapNewJob(phone);
  await button(phone, 'Resume').tap();
  await untilChosen(phone, 'Shop');
  await tap(phone, 'Next');
  await pickSamOn(phone, day(2));
  await confirm(phone);
  await sees(card(phone, 'Rae'), '9 Main St');
  expect(await visitsOf('Rae')).toMatchObject([{ day: 2, service_type: 'Hedging', price: 80 }]);
});

test('a series that the client has is moved in place of booking a second', async () => {
  await tapNewJob(phone);
  await pickClient(phone, 'Nora');
  await tap(phone, 'Mowing');
  await tap(phone, 'Next');
  await tap(phone, 'Weekly');
  await tap(phone, 'Find slot');
  await pickSamOn(phone, day(2));
  await sees(wizard(phone), /^Nora already has weekly Mowing on /);
  await untilChosen(phone, /^Start of Day/);
  expect(await button(wizard(phone), 'Confirm Booking').isDisabled()).toBe(true);

  // The choice also becomes the confirm button's text.
  const move = button(wizard(phone), 'Move that series to this day');
  await move.tap();
  await move.nth(1).tap();
  await expectListed(phone).toBe('Nora');
  await daysOf('Nora').toEqual([2, 9, 16, 23]);
});

test('of two phones that book one day, the later is shown the changed day first', async () => {
  const other = await atHome('Sam');
  await hedgingAtTimeStep(phone, 'Uma', 1);
  await tap(phone, /^Start of Day/);
  await hedgingAtTimeStep(other, 'Wes', 1);
  await tap(other, /^End of Day/);
  await confirm(other);
  await untilClosed(other);

  await confirm(phone);
  await sees(wizard(phone), /^The day has changed/);
  expect(await visitsOf('Uma')).toEqual([]);
  await confirm(phone);
  await untilClosed(phone);
  const run = await sam.query<{ stop: string }>(
    `select j.sort_order || ' ' || c.name as stop from jobs j join clients c on c.id = j.client_id
     where j.user_id = $1 and j.scheduled_date = $2 order by j.sort_order`,
    day(1),
  );
  expect(run.map(({ stop }) => stop)).toEqual(['1 Uma', '2 Abe', '3 Cal', '4 Dee', '5 Wes']);
});

test('a booking whose place was cut off is finished after a restart, not repeated', async () => {
  const cut = demo.backend.faults.next({ method: 'POST', path: /set_day_order/ }, 'cut', { times: Infinity });
  const unfinished = /^The job is saved, but its order could not be confirmed/;
  await hedgingAtTimeStep(phone, 'Wes', 3);
  await confirm(phone);
  await sees(wizard(phone), unfinished);

  await restart();
  await tapNewJob(phone);
  await sees(wizard(phone), unfinished);
  cut.release();
  await tap(phone, 'Retry saved booking');
  await expectListed(phone).toBe('Wes');
  await daysOf('Wes').toEqual([3]);
});

test('a job that is booked offline arrives once, at the end of its day', async () => {
  await goOffline();
  await tapNewJob(phone);
  await sees(wizard(phone), 'Offline — showing saved clients');
  await pickClient(phone, 'Wes');
  await typeService(phone, 'Gutters', 90, 60);
  await tap(phone, 'Next');
  await tap(phone, 'Find slot');
  await pickDay(phone, day(1));
  await tap(phone, 'Next');
  await tap(phone, /^Book without checking times/);
  await confirm(phone);
  await sees(phone, /^Job saved offline/);
  await card(phone, 'Wes').waitFor();

  await phone.setOnline(true);
  await daysOf('Wes').toEqual([1]);
  const [gutters] = await visitsOf('Wes');
  expect(gutters).toMatchObject({ service_type: 'Gutters', price: 90 });
  expect(gutters!.sort_order).toBeGreaterThan(3);
  const other = await atHome('Sam');
  await stepDays(other, 1);
  await sees(card(other, 'Wes'), 'Gutters');
});

test('a series that is booked offline has to be asked for, and grows once it arrives', async () => {
  await goOffline();
  await tapNewJob(phone);
  await pickClient(phone, 'Wes');
  await typeService(phone, 'Mowing', 55, 40);
  await tap(phone, 'Next');
  await tap(phone, 'Weekly');
  await tap(phone, 'Find slot');
  await pickDay(phone, day(3));
  await tap(phone, 'Next');
  await sees(wizard(phone), /^Couldn't check existing visits/);
  await tap(phone, 'Add another series');
  await confirm(phone);
  await untilClosed(phone);

  await phone.setOnline(true);
  await daysOf('Wes').toEqual([3, 10, 17, 24]);
});

test('a note that is taken offline becomes a client and a job', async () => {
  async function openNotes(): Promise<void> {
    await button(phone, /^Menu/).tap();
    await button(sheet(phone), /^Offline notes/).tap();
  }
  const entry = (name: string) => phone.getByRole('textbox', { name });

  await phone.setOnline(false);
  await openNotes();
  await entry('Name / Phone').fill('Zed');
  await entry('Address / Area').fill('12 Hill Rd');
  await entry('Job Details / Price').fill('Hedge 90');
  await button(phone, 'Save').tap();
  await button(phone, 'Delete note: Zed').waitFor();

  await phone.setOnline(true);
  await button(phone, 'Turn into a job: Zed').tap();
  expect(await wizard(phone).getByRole('textbox').inputValue()).toBe('Zed');
  await tap(phone, 'New Client');
  await sees(sheet(phone), '12 Hill Rd');
  await button(sheet(phone), 'Save').tap();
  await tap(phone, 'Hedging');
  await tap(phone, 'Next');
  await pickSamOn(phone, day(3));
  await confirm(phone);
  await sees(card(phone, 'Zed'), 'Hedge 90');
  await daysOf('Zed').toEqual([3]);

  // Online, the menu has the entry only while there are notes.
  await phone.setOnline(false);
  await openNotes();
  await sees(phone, 'No notes yet.');
});

test('a visit is moved to another day, and locked at a time', async () => {
  await rescheduleTo(phone, 'Omar', 2);
  await lockAt(phone, '14:30');
  await confirm(phone);
  await expectListed(phone).toBe('Nora Lee Ivy Gus Pia Bo Zoe');
  await stepDays(phone, 2);
  await sees(card(phone, 'Omar'), /2:30|14:30/);
  expect(await visitsOf('Omar')).toMatchObject([{ day: 2, fixed_start_time: '14:30' }]);
});

test('a series follows its moved visit, and an older screen cannot move it again', async () => {
  const other = await atHome('Sam');
  await rescheduleTo(other, 'Nora', 2);
  await rescheduleTo(phone, 'Nora', 3);
  await confirm(phone);
  await button(phone, 'All Following').tap();
  await untilClosed(phone);
  await daysOf('Nora').toEqual([3, 10, 17, 24]);

  await confirm(other);
  await button(other, 'All Following').tap();
  await sees(wizard(other), /^This visit changed on another device/);
  await daysOf('Nora').toEqual([3, 10, 17, 24]);
});

test('the office books but adds no service, and crew have no wizard', async () => {
  const anas = await atHome('Ana');
  await tapNewJob(anas);
  await pickClient(anas, 'Uma');
  await tap(anas, 'Hedging');
  expect(await button(wizard(anas), 'Add service').count()).toBe(0);
  await tap(anas, 'Next');
  await pickSamOn(anas, day(2));
  await confirm(anas);
  await expectListed(anas).toBe('Uma');
  await daysOf('Uma').toEqual([2]);

  const toms = await sam.phoneOf('Tom');
  await button(toms, /^Menu/).waitFor({ timeout: START_MS });
  expect(await button(toms, /^New job$/i).count()).toBe(0);
});
